/** The right mouse button and the menu key open the menu of a thing, also with a screen reader. */
export const onContextMenu = (open: () => void): object => ({
  onContextMenu(event: Event) {
    event.preventDefault();
    open();
  },
});
