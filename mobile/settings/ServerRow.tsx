import { IconBadge } from "../ui/icons/IconBadge";
import type { ProductContextValue } from "../ui/page/contracts";
import { Row } from "../ui/Row";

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
      onPress={() => push({ kind: "server" })}
    />
  );
}
