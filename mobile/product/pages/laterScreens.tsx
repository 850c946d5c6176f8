import { useEffect, useState } from "react";
import { View } from "react-native";
import { LazyPart } from "../../../lib/LazyPart";
import { useLocale } from "../../i18n/LocaleContext";
import { Header } from "../../ui/Header";
import type { ProductRoute } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { RowsPlaceholder } from "../../ui/RowsPlaceholder";
import { s } from "../../ui/theme/styles";
import type { ScreenNeeds, ScreenTable } from "./screenTable";

/** Screens that a browser fetches after the first ones; a phone has them already. */
const laterParts = {
  contacts: new LazyPart(async () => (await import("./contactScreens")).contactScreens),
  groups: new LazyPart(async () => (await import("./groupScreens")).groupScreens),
  settings: new LazyPart(async () => (await import("./settingsScreens")).settingsScreens),
};

export type LaterPart = keyof typeof laterParts;

/** Fetches them all, one after another, so that opening one of their pages waits for nothing. */
export async function prepareLaterScreens(): Promise<void> {
  for (const part of Object.values(laterParts)) await part.load();
}

export function laterScreens<Kind extends ProductRoute["kind"]>(
  part: LaterPart,
  kinds: readonly Kind[],
): ScreenTable<Kind> {
  const draw = (route: ProductRoute, page: ScreenNeeds) => (
    <LaterScreen part={part} route={route} page={page} />
  );
  return Object.fromEntries(kinds.map((kind) => [kind, draw])) as unknown as ScreenTable<Kind>;
}

interface LaterScreenProps {
  readonly part: LaterPart;
  readonly route: ProductRoute;
  readonly page: ScreenNeeds;
}

function LaterScreen({ part, route, page }: LaterScreenProps) {
  const [table, setTable] = useState<object | undefined>(laterParts[part].loaded);
  useEffect(() => {
    if (!table) void laterParts[part].load().then(setTable);
  }, [part, table]);
  if (!table) return <ComingScreen />;
  return (table as ScreenTable<ProductRoute["kind"]>)[route.kind as ProductRoute["kind"]](
    route as never,
    page,
  );
}

/** On a bad line it takes longer than somebody wants to wait. */
function ComingScreen() {
  const { back } = useProduct();
  const { choose } = useLocale();
  return (
    <View aria-busy style={s.screen}>
      <Header title={choose("正在加载…", "Loading…")} literalTitle back={back} />
      <RowsPlaceholder />
    </View>
  );
}
