import type { ModelLine } from '../deps/types'

/** Asks one question after the other, whatever became of the one before. */
export function modelLine(): ModelLine {
  let last: Promise<unknown> = Promise.resolve()
  return (ask) => {
    const answer = last.then(ask, ask)
    last = answer.catch(() => {})
    return answer
  }
}
