import type { ComponentType } from "react";
import { ChatPage } from "./ChatPage";
import { FailurePage, NoticePage, PromptPage } from "./FeedbackPages";
import { FormPage } from "./FormPage";
import { IconPage } from "./IconPage";
import { RowPage } from "./RowPage";
import { TabPage } from "./TabPage";

export const pages: Readonly<Record<string, ComponentType>> = {
  rows: RowPage,
  form: FormPage,
  icons: IconPage,
  tabs: TabPage,
  chat: ChatPage,
  notice: NoticePage,
  failure: FailurePage,
  prompt: PromptPage,
};
