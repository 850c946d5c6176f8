import { createContext } from "react";
import type { MobileOrganizationStore } from "./ChatOrganizationStore";

interface OrganizationSource {
  /** Absent until there is one for the login. */
  readonly store?: MobileOrganizationStore | undefined;
  /** Changes can be made now. */
  readonly available: boolean;
}

export const ChatOrganizationContext = createContext<OrganizationSource>({ available: false });
