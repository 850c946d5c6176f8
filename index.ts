import { registerRootComponent } from "expo";
import { App } from "./mobile/shell/VelmarApplication";
import { registerBackgroundTask } from "./platform/backgroundTask";

registerBackgroundTask();

const start = () => registerRootComponent(App);

// For every error that is caught while the script itself still runs, a browser reads it all again.
if (process.env.EXPO_OS === "web") queueMicrotask(start);
else start();
