import { expect, it } from "vitest";
import { shownFileName, splitFileName } from "./fileDisplay";

it.each([
  ["invoice.pdf                      .exe", "invoice", ".pdf .exe"],
  ["holiday.jpg", "", "holiday.jpg"],
  ["A report about everything-2026-final.docx", "A report about everything", "-2026-final.docx"],
  ["An invoice for you.pdf\n\n\n\n\n\n\n\n\n\n.exe", "An invoice for\u00a0", "you.pdf .exe"],
  ["Отчёт о поездке в горы.pdf", "Отчёт о поездке\u00a0", "в горы.pdf"],
  ["التقرير السنوي 2027.pdf", "التقرير السنوي 2027", ".pdf"],
  [`${"n".repeat(40)}😀`, "n".repeat(29), `${"n".repeat(11)}😀`],
])("%j always shows its ending", (fileName, start, ending) => {
  expect(splitFileName(shownFileName(fileName))).toEqual({ start, ending });
});
