/** A value read from a recording, with the place in the file where it stands. */
export interface Sourced<T> {
  value: T;
  from: string;
}
