import { registerRootComponent } from "expo";
import App from "./mobile/shell/VelmarApplication";

registerRootComponent(App);
