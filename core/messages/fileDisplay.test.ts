import { expect, it } from "vitest";
import { shownFileName, splitFileName } from "./fileDisplay";

it.each([
  ["invoice.pdf                      .exe", "invoice", ".pdf .exe"],
  ["holiday.jpg", "", "holiday.jpg"],
  ["A report about everything-2026-final.docx", "A report about everything", "-2026-final.docx"],
  ["An invoice for you.pdf\n\n\n\n\n\n\n\n\n\n.exe", "An invoice for you", ".pdf .exe"],
  ["التقرير السنوي للشركة.pdf", "التقرير السنوي للشركة", ".pdf"],
  [`${"n".repeat(40)}😀`, "n".repeat(29), `${"n".repeat(11)}😀`],
])("%j always shows its ending", (fileName, start, ending) => {
  expect(splitFileName(shownFileName(fileName))).toEqual({ start, ending });
});
