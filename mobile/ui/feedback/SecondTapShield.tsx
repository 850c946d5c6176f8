import { useLayoutEffect, useState } from "react";
import { StyleSheet, View } from "react-native";

const UNSEEN_MS = 400;

/** Lies over a question at first, however late it comes up: a tap was meant for what was there before. */
export function SecondTapShield({ question }: { readonly question?: object }) {
  const [isOver, setIsOver] = useState(false);
  // The next question may come in the same place.
  useLayoutEffect(() => {
    setIsOver(false);
    const timer = setTimeout(() => setIsOver(true), UNSEEN_MS);
    return () => clearTimeout(timer);
  }, [question]);
  // A phone leaves out views that show nothing and do nothing, unless they say so.
  return isOver ? null : <View collapsable={false} style={StyleSheet.absoluteFill} />;
}
