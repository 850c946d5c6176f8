import { useWindowDimensions, type ViewStyle } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";

const ORDINARY_WIDTH = 375;
const ROOM_BESIDE_TEXTS = 260;

/** A small phone, or one whose page is enlarged: longer words of the interface need care there. */
export const useNarrowWindow = (): boolean => useWindowDimensions().width < ORDINARY_WIDTH;

/** So narrow that texts take the room of what stands beside them. */
export const useTextsAlone = (): boolean => useWindowDimensions().width < ROOM_BESIDE_TEXTS;

/** The direction of things that stand side by side, or below each other where texts need the room. */
export function useSideBySide(): ViewStyle {
  const { rowDirection } = useLocale();
  return useTextsAlone()
    ? { flexDirection: "column", alignItems: "stretch" }
    : { flexDirection: rowDirection };
}
