import { useLayoutEffect } from "react";
import { View } from "react-native";
import { keepFieldInSight } from "../../../platform/fieldFocus";
import { keyboard } from "../../../platform/keyboard";
import { useStore } from "./useStore";

export interface KeyboardSpaceProps {
  /** Other pages don't move with the keyboard. */
  readonly active?: boolean;
  /** What the page leaves free at its foot already. */
  readonly free?: number;
}

/** Stands at the foot of a page and is as high as the keyboard, which lies over the app. */
export function KeyboardSpace({ active = true, free = 0 }: KeyboardSpaceProps) {
  const covered = useStore(active ? keyboard : undefined, active ? keyboard.height : nothing);
  const height = Math.max(0, covered - free);
  useLayoutEffect(() => {
    if (height > 0) keepFieldInSight();
  }, [height]);
  return <View style={{ height }} />;
}

const nothing = () => 0;
