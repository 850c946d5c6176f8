import { againWhenBack } from "../../../core/session/comingBack";
import type { SessionController } from "../../../core/session/SessionController";
import { readSettled } from "../../../core/social/groupReadRaces";

/** A group and somebody's latest request to join it, for what goes on when the page is left or the line breaks. */
export const readAdmission = (
  session: SessionController,
  groupId: string,
  applicantUserId: string,
) =>
  againWhenBack(session, undefined, () =>
    Promise.all([
      readSettled(() => session.getGroupDetails(groupId)),
      readSettled(() => session.getGroupApplication({ groupId, applicantUserId })),
    ]),
  );
