import type { ReactElement } from "react";
import type { ViewStyle } from "react-native";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import type { MobileTheme } from "../../ui/theme/theme";

export const BUBBLE_RADIUS = 20;

interface Paint {
  readonly style: ViewStyle;
  readonly fill: ReactElement | null;
}

export interface BubblePaint {
  readonly incoming: Paint;
  readonly outgoing: Paint;
}

/** The grounds of all bubbles, made once for a theme. */
export function chatBubblePaint(theme: MobileTheme, reduceTransparency: boolean): BubblePaint {
  const paint = (backgroundColor: string, tone: "bubble-in" | "bubble-out"): Paint => ({
    style: { paddingHorizontal: 14, paddingTop: 12, paddingBottom: 10, backgroundColor },
    fill: reduceTransparency ? null : <GlassMaterial radius={BUBBLE_RADIUS} tone={tone} />,
  });
  return {
    incoming: paint(theme.incoming, "bubble-in"),
    outgoing: paint(theme.outgoing, "bubble-out"),
  };
}
