import { IconBadge } from "../../ui/icons/IconBadge";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { type GroupExitOptions, useNativeGroupExit } from "./useNativeGroupExit";

export interface NativeGroupExitProps extends GroupExitOptions {
  /** Lies in a section of the page. */
  readonly embedded?: boolean;
}

/** The way out of a group as a section of its own. */
export function NativeGroupExit({ embedded = false, ...options }: NativeGroupExitProps) {
  const exit = useNativeGroupExit(options);
  if (!exit.hasStatus && !exit.joined) return null;
  const content = (
    <>
      {exit.status}
      {exit.canTrigger ? (
        <Row
          title={exit.label}
          literalTitle
          subtitle={exit.subtitle}
          literalSubtitle
          leading={<IconBadge name="logout" danger />}
          danger
          chevron={false}
          disabled={exit.actionDisabled}
          onPress={exit.trigger}
        />
      ) : null}
    </>
  );
  return embedded ? content : <Section>{content}</Section>;
}
