import type { NativeScrollEvent, NativeSyntheticEvent } from "react-native";
import type { ScrollReport } from "./messageListTypes";

export type ScrollEvent = NativeSyntheticEvent<NativeScrollEvent>;

export const scrollReport = ({ nativeEvent }: ScrollEvent): ScrollReport => ({
  offset: nativeEvent.contentOffset.y,
  contentHeight: nativeEvent.contentSize.height,
  listHeight: nativeEvent.layoutMeasurement.height,
});
