/**
 * NAME     task-length: how long a task for another app may be
 * PURPOSE  A task that is offered can also be planned, run, changed after a stop and saved as a macro.
 * SCOPE    TASK_MAX_LENGTH
 */
export const TASK_MAX_LENGTH = 500;
