export { GroupOperationFeedback, type GroupOperationFeedbackProps } from "./GroupOperationFeedback";
export {
  type NativeGroupDrafts,
  NativeGroupWorkflowProvider,
  type NativeGroupWorkflowProviderProps,
  useNativeGroupDrafts,
} from "./NativeGroupWorkflowProvider";
export { type NativeGroupWorkflowHandle, useNativeGroupWorkflow } from "./useNativeGroupWorkflow";
