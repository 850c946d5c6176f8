import { Linking } from "react-native";
import type { LinksDoor } from "./doors";

export const links: LinksDoor = {
  async open(url) {
    await Linking.openURL(url);
  },
};
