import { VelmarApplication } from "./VelmarApplication";

export function Entry() {
  return <VelmarApplication />;
}
