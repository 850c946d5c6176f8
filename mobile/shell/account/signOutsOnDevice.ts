import { digest } from "../../../platform/digest";
import { files } from "../../../platform/files";
import { createSignOuts } from "./signOuts";

/** All tabs of a browser share them. */
export const signOuts = createSignOuts(files, digest.randomUuid);
