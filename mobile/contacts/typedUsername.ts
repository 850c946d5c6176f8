import { UsernameSchema } from "../../core/kernel/signInRecords";

/** The username that a typed text names, or undefined. People also write it the way it is shown, with an "@". */
export function typedUsername(text: string): string | undefined {
  const name = UsernameSchema.safeParse(text.trim().replace(/^@/, ""));
  return name.success ? name.data : undefined;
}
