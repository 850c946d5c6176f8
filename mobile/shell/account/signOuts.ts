import { z } from "zod";
import type { FilesDoor } from "../../../platform/doors";

const SignOutsSchema = z.record(z.string());

export type SignOuts = ReturnType<typeof createSignOuts>;

/** Names a person's last sign-out of each account, for the tabs of a browser that slept meanwhile. */
export function createSignOuts(
  files: Pick<FilesDoor, "documentDirectory" | "readText" | "writeText">,
  randomUuid: () => string,
) {
  const path = `${files.documentDirectory}sign-outs-v1.json`;
  const read = async () => SignOutsSchema.parse(JSON.parse((await files.readText(path)) ?? "{}"));

  return {
    async add(scopeKey: string): Promise<void> {
      await files.writeText(path, JSON.stringify({ ...(await read()), [scopeKey]: randomUuid() }));
    },
    last: async (scopeKey: string): Promise<string | undefined> => (await read())[scopeKey],
  };
}
