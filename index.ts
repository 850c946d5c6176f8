import { registerRootComponent } from "expo";
import { App } from "./mobile/shell/VelmarApplication";

const start = () => registerRootComponent(App);

// For every error that is caught while the script itself still runs, a browser reads it all again.
if (process.env.EXPO_OS === "web") queueMicrotask(start);
else start();
