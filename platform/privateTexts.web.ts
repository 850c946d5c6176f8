import { readSecret, writeSecret } from "./browserSecrets";
import type { PrivateTextsDoor } from "./doors";

export const privateTexts: PrivateTextsDoor = { read: readSecret, write: writeSecret };
