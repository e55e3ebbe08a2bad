/**
 * Counts up with each id, so two made in the same millisecond differ.
 */
let count = 0

export const newToolCallId = () => `call_${Date.now()}_${++count}`
