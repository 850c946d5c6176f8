import type { Store } from "../lib/subscribable";
import { trouble } from "./browserStorage";
import type { StorageTrouble } from "./doors";

export const storageTrouble: Store<StorageTrouble | undefined> = trouble;
