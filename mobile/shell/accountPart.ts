import { LazyPart } from "../../lib/LazyPart";

/** What a chat session runs on. A browser fetches it while the person looks at the first screen. */
export const accountPart = new LazyPart(() => import("../product/accountDevice"));
