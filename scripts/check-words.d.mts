/**
 * Types the word check for TypeScript callers; no fault gives an empty list.
 */
export function wordFaults(file: string, source: string): string[]
