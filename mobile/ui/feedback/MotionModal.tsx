import { memo, type ReactNode } from "react";
import type { ModalProps } from "react-native";
import { WindowModal } from "../../../platform/WindowModal";
import { useReducedEffects } from "../theme/reducedEffects";

/**
 * A window over the page that opens without animation where less motion is asked for. While it goes away it shows
 * what it showed.
 */
export function MotionModal({ animationType = "fade", children, ...props }: ModalProps) {
  const { reduceMotion } = useReducedEffects();
  return (
    <WindowModal
      statusBarTranslucent={props.transparent}
      {...props}
      animationType={reduceMotion ? "none" : animationType}
    >
      <Content isOpen={props.visible !== false}>{children}</Content>
    </WindowModal>
  );
}

interface ContentProps {
  readonly isOpen: boolean;
  readonly children: ReactNode;
}

const Content = memo(
  ({ children }: ContentProps) => children,
  (_, { isOpen }) => !isOpen,
);
