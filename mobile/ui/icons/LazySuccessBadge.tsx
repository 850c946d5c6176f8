import { useEffect, useState } from "react";
import { View } from "react-native";
import { LazyPart } from "../../../lib/LazyPart";
import { decoration } from "../theme/hidden";

const part = new LazyPart(() => import("./SuccessBadge"));

/** The badge in its place, once a browser has fetched it. Nothing waits for it. */
export function LazySuccessBadge({ color }: { readonly color: string }) {
  const [Badge, setBadge] = useState(() => part.loaded?.SuccessBadge);
  useEffect(() => {
    let isWanted = true;
    void part.load().then(({ SuccessBadge }) => {
      if (isWanted) setBadge(() => SuccessBadge);
    });
    return () => {
      isWanted = false;
    };
  }, []);
  return (
    <View {...decoration} style={{ width: 44, height: 44 }}>
      {Badge ? <Badge color={color} /> : null}
    </View>
  );
}
