import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { useTextsAlone } from "../theme/narrowWindow";
import { ModalWindow, type ModalWindowProps } from "./ModalWindow";
import { SecondTapShield } from "./SecondTapShield";

export interface DialogWindowProps extends Omit<ModalWindowProps, "style"> {
  /** What it asks, if anything. */
  readonly question?: object;
}

/** A card in the middle of the dimmed screen; it scrolls when it is too high. A press beside it closes it. */
export function DialogWindow(props: DialogWindowProps) {
  const { shade = "#0006", question, children, ...window } = props;
  const { height } = useWindowDimensions();
  const textsAlone = useTextsAlone();
  return (
    <ModalWindow {...window} shade={shade} style={[styles.window, textsAlone && styles.wide]}>
      <View accessibilityViewIsModal style={[styles.card, { maxHeight: height * 0.8 }]}>
        <ScrollView
          bounces={false}
          showsVerticalScrollIndicator={false}
          style={styles.scroll}
          contentContainerStyle={styles.content}
        >
          {children}
        </ScrollView>
      </View>
      {question ? <SecondTapShield question={question} /> : null}
    </ModalWindow>
  );
}

const styles = StyleSheet.create({
  window: { justifyContent: "center", paddingHorizontal: 24 },
  wide: { paddingHorizontal: 8 },
  // As wide as the widest card and its shadow, which scrolling would cut off: what lies beside it closes.
  card: { width: "100%", maxWidth: 412 },
  // A card that is cut off ends as round as a whole one.
  scroll: { borderRadius: 18 },
  content: { paddingVertical: 16 },
});
