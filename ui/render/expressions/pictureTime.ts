/** What all code of one picture may take together in the editor, so that its window goes on answering. */
const PICTURE_MS = 400
/** The first picture also waits for what runs the code to warm up. */
const FIRST_MS = 2000
/** Code that needs no longer runs in any case. */
const QUICK_MS = 5
let left = Number.POSITIVE_INFINITY
let isFresh = false
/** How long each code ran last that isn't quick. */
const slow = new Map<string, number>()

function beginPicture(ms: number) {
  left = ms
  isFresh = true
}

/** For pages of the editor. A film takes all the time that its code needs. */
export const limitPictures = () => beginPicture(FIRST_MS)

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
  const needed = slow.get(code) ?? 0
  if (needed <= share) return share
  // A busy machine may have held it up: after some pictures it is tried again.
  slow.set(code, needed * 0.95)
  return 0
}

export function tookInPicture(code: string, ms: number) {
  // A picture is drawn in one go, and the next one has all its time again.
  if (isFresh) queueMicrotask(() => beginPicture(PICTURE_MS))
  isFresh = false
  left -= ms
  if (ms > QUICK_MS) slow.set(code, Math.min(ms, PICTURE_MS / 2))
  else slow.delete(code)
}
