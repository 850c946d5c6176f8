import { createContext } from "react";
import type { MediaPreviewGrants } from "./MediaPreviewGrants";

/** Gives the pictures below it the grants of their chat. */
export const ChatMediaPreviews = createContext<MediaPreviewGrants | undefined>(undefined);
