import { expect, test } from "vitest";
import { createSecretStream, redactSecrets } from "./index.ts";

test.each([
  "const password = req.body.password;",
  "const { email, password } = req.body;",
  "password = getpass.getpass()",
  "password = input('Password: ')",
  "password: z.string().min(8),",
  "$password = $_POST['password'];",
  "String password = scanner.nextLine();",
  "var password = document.getElementById('password').value;",
  '<input type="password" name="password" placeholder="Password">',
  '<label for="password">Password:</label>',
  'const user = { email: "ida@example.org", password: "secret123" };',
])("code in a reply stays as it is: %s", (line) => {
  const reply = `Here is the form:\n\n\`\`\`\n${line}\n\`\`\`\n`;
  const stream = createSecretStream();
  const pieces = reply.split("").map((piece) => stream.push(piece));
  expect(redactSecrets(reply)).toBe(reply);
  expect(pieces.join("") + stream.flush()).toBe(reply);
});
