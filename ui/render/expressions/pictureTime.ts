/** What all code of one picture may take together in the editor, so that its window goes on answering. */
const PICTURE_MS = 400
/** Code that needs no longer runs in any case. */
const QUICK_MS = 5
let left = Number.POSITIVE_INFINITY
/** How long each code ran last that isn't quick. */
const slow = new Map<string, number>()

/** For pages of the editor. A film takes all the time that its code needs. */
export function limitPictures() {
  left = PICTURE_MS
}

/** For work whose result stays in the project, which may look at many pictures at once. */
export function withoutLimit<Result>(work: () => Result): Result {
  const before = left
  left = Number.POSITIVE_INFINITY
  try {
    return work()
  } finally {
    left = before
  }
}

/** How long a code may run for this picture: half of what is left, or not at all where that was too little before. */
export function timeInPicture(code: string): number {
  const share = Math.max(left / 2, QUICK_MS)
  return (slow.get(code) ?? 0) <= share ? share : 0
}

export function tookInPicture(code: string, ms: number) {
  // A picture is drawn in one go, and the next one has all its time again.
  if (left === PICTURE_MS) queueMicrotask(limitPictures)
  left -= ms
  if (ms > QUICK_MS) slow.set(code, Math.min(ms, PICTURE_MS / 2))
  else slow.delete(code)
}
