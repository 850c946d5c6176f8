import { digest } from "../../../platform/digest";
import { files } from "../../../platform/files";
import { createSignOuts } from "./signOuts";

/** What the tabs of this browser have to know of each other. */
export const signOuts = createSignOuts(files, digest.randomUuid);
