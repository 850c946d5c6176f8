import type { ModalProps } from "react-native";
import { WindowModal } from "../../../platform/WindowModal";
import { useReducedEffects } from "../theme/reducedEffects";

/** A window over the page that opens without animation where less motion is asked for. */
export function MotionModal({ animationType = "fade", ...props }: ModalProps) {
  const { reduceMotion } = useReducedEffects();
  return (
    <WindowModal
      statusBarTranslucent={props.transparent}
      {...props}
      animationType={reduceMotion ? "none" : animationType}
    />
  );
}
