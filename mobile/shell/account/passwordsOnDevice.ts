import { digest } from "../../../platform/digest";
import { secureStore } from "../../../platform/secureStore";
import { createRememberedPasswords } from "./rememberedPassword";

/** The passwords that this device remembers, for the sign-in and for the page that changes one. */
export const rememberedPasswords = createRememberedPasswords(secureStore, digest.sha256Hex);
