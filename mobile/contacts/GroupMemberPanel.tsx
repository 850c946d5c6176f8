import { useEffect, useState } from "react";
import { LazyPart } from "../../lib/LazyPart";

/** Only for people who were met in a group; a browser fetches it then. */
const panel = new LazyPart(
  async () => (await import("../groups/members/GroupMemberScreen")).GroupMemberScreen,
);

export interface GroupMemberPanelProps {
  readonly groupId: string;
  readonly userId: string;
}

/** The person as a member of the group that their page was opened from. */
export function GroupMemberPanel(props: GroupMemberPanelProps) {
  const [part, setPart] = useState({ Panel: panel.loaded });
  const { Panel } = part;
  useEffect(() => {
    if (!Panel) void panel.load().then((loaded) => setPart({ Panel: loaded }));
  }, [Panel]);
  return Panel ? <Panel {...props} embedded /> : null;
}
