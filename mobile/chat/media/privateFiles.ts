import { digest } from "../../../platform/digest";
import { privateDownloads } from "../../../platform/privateDownloads";
import { createPrivateDownload } from "./privateDownloads";

export const downloadPrivateToCache = createPrivateDownload(privateDownloads, digest);
