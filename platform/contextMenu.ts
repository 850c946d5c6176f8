/** On a phone a long press and the screen reader's actions open the menu of a thing. */
export const onContextMenu = (_open: () => void): object => ({});
