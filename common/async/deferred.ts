/**
 * Hands out a promise along with the functions that settle it, for code that settles it from
 * elsewhere.
 */
export interface Deferred<Value> {
  promise: Promise<Value>
  resolve(value: Value): void
  reject(error: Error): void
}

export function defer<Value>(): Deferred<Value> {
  let deferred: Omit<Deferred<Value>, 'promise'>
  const promise = new Promise<Value>((resolve, reject) => {
    deferred = { resolve, reject }
  })
  // The executor has already run by here, so both functions are set.
  return { promise, ...deferred! }
}
