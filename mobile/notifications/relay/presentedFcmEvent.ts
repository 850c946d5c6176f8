import { isUuid } from "../../../core";

const PRESENTED =
  /^[a-z][a-z0-9+.-]*:\/\/foreign_notifications\?tag=velmar-relay%3A([0-9a-f-]{36})&id=0$/;

/** The relay's event behind a notification that the push service has presented by itself. */
export function androidPresentedFcmEventId(identifier: string): string | undefined {
  const eventId = PRESENTED.exec(identifier)?.[1];
  return isUuid(eventId) ? eventId : undefined;
}
