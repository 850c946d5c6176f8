import { endWithParent } from "./endWithParent";
import { buildWebApp } from "./webBuild";

endWithParent();
buildWebApp()
  .then(() => import("../server/main"))
  .catch((error) => {
    console.error(error instanceof Error ? error.message : error);
    process.exit(1);
  });
