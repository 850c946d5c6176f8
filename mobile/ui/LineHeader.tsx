import { Header, type HeaderProps } from "./Header";
import { useProduct } from "./page/productContext";
import { PHASE_LABELS } from "./page/texts";

/** Above a page whose changes need the line: says when it is away. */
export function LineHeader(props: Pick<HeaderProps, "title" | "literalTitle">) {
  const { snapshot, back } = useProduct();
  const isAway = snapshot.phase === "reconnecting";
  return (
    <Header {...props} subtitle={isAway ? PHASE_LABELS.reconnecting : undefined} back={back} />
  );
}
