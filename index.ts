import { registerRootComponent } from "expo";
import { Entry } from "./mobile/shell/entry";

registerRootComponent(Entry);
