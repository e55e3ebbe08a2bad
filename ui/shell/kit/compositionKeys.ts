/** While an input method composes a word, its keys are no orders: Enter takes the word, Escape drops it. */
export function leaveKeysToComposition(): void {
  addEventListener('keydown', (event) => event.isComposing && event.stopImmediatePropagation(), true)
}
