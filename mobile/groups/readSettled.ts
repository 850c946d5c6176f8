import { isGroupReadRaceError } from "../../core/index";

const ATTEMPTS = 3;

/** Reads once more when any group has changed meanwhile: in a busy account that happens again and again. */
export async function readSettled<Value>(read: () => Promise<Value>): Promise<Value> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await read();
    } catch (cause) {
      if (attempt === ATTEMPTS || !isGroupReadRaceError(cause)) throw cause;
    }
  }
}
