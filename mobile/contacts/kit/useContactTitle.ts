import { useCallback } from "react";
import type { Contact, ContactTitle } from "../../../core/index";
import { organizationDirectoryTitle } from "../../product/folders/ChatOrganizationStore";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import { contactItem } from "./contactItem";

/** Names friends as the person does. The function stays the same while no name can have changed. */
export function useContactTitle(): ContactTitle {
  const { organization, lookup } = useOrganizationDirectory();
  return useCallback(
    (contact: Contact) => organizationDirectoryTitle(organization, contactItem(contact), lookup),
    [organization, lookup],
  );
}
