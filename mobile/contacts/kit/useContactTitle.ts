import { useCallback } from "react";
import type { ContactTitle } from "../../../core/social/contacts/contactIndex";
import type { Contact } from "../../../core/social/contacts/contacts";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import { organizationDirectoryTitle } from "../../product/folders/organizationDirectory";
import { contactItem } from "./contactItem";

/** Names friends as the person does. The function stays the same while no name can have changed. */
export function useContactTitle(): ContactTitle {
  const { organization, lookup } = useOrganizationDirectory();
  return useCallback(
    (contact: Contact) => organizationDirectoryTitle(organization, contactItem(contact), lookup),
    [organization, lookup],
  );
}
