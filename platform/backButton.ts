import { BackHandler } from "react-native";
import type { BackButtonDoor } from "./doors";

export const backButton: BackButtonDoor = {
  subscribe(handler) {
    const subscription = BackHandler.addEventListener("hardwareBackPress", handler);
    return () => subscription.remove();
  },
};
