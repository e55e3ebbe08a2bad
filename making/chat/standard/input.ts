/** Ends a tool; the model reads the reason. */
export function refuse(reason: string): never {
  throw new Error(reason)
}
