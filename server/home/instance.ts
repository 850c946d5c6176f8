import { openRoute, type Route } from "./route";

const MAX_CHAT_FOLDERS = 100;

export const instanceRoutes: Route[] = [
  openRoute("GET", "/v1/instance", ({ hub, origin }) => {
    const { name } = hub.instance;
    const descriptor = {
      schemaVersion: 1,
      instanceId: hub.shownInstanceId,
      name,
      registration: "open",
      clientCompatibility: { minProtocolVersion: 1 },
      capabilities: {
        messagePinProtocol: 1,
        groupAdmissionProtocol: 1,
        groupMediaProtocol: 1,
        messageMutationProtocol: 1,
        groupMemberSearchProtocol: 1,
        groupMentionsProtocol: 1,
        groupAvatarProtocol: 1,
        maxChatFolders: MAX_CHAT_FOLDERS,
        allowPermanentMemberMute: true,
        ...hub.switches.capabilities,
      },
      im: { apiUrl: `${origin}/im`, wsUrl: `${origin.replace(/^http/, "ws")}/im` },
    };
    return Response.json(descriptor, {
      headers: {
        "X-Velmar-Nickname-Login": "1",
        "X-Velmar-Max-Chat-Folders": String(descriptor.capabilities.maxChatFolders),
        "X-Velmar-Allow-Permanent-Member-Mute": descriptor.capabilities.allowPermanentMemberMute
          ? "1"
          : "0",
      },
    });
  }),
];
