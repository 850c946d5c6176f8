import { IconBadge, Row } from "../ui/controls";
import { hasScreen } from "../ui/page/availableScreens";
import type { ProductContextValue } from "../ui/page/contracts";

export interface ServerRowProps {
  readonly name: string;
  readonly address: string;
  readonly push: ProductContextValue["push"];
}

/** Which server the account is on. */
export function ServerRow({ name, address, push }: ServerRowProps) {
  return (
    <Row
      title={name}
      literalTitle
      subtitle={address}
      literalSubtitle
      leading={<IconBadge name="server" glass />}
      onPress={hasScreen("server") ? () => push({ kind: "server" }) : undefined}
    />
  );
}
