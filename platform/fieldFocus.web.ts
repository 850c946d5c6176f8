const FIELDS = "textarea, input";

/** For a view with buttons beside a text field: pressing them would take the focus, and with it the keyboard. */
export const keepsFieldFocus: object = {
  onMouseDown(event: MouseEvent) {
    const isOnField = (event.target as Element).closest(FIELDS);
    if (!isOnField && document.activeElement?.matches(FIELDS)) event.preventDefault();
  },
};

export function keepFieldInSight(): void {
  const field = document.activeElement;
  if (field?.matches(FIELDS)) field.scrollIntoView({ block: "nearest" });
}
