/** The ids of a clip and of all that it is a piece of; its sound on a track of its own is no piece of it. */
export function wholesOf(id: string): string[] {
  const ids = [id]
  // Cuts, inserts and lifts add to it, one behind the other.
  for (let whole = id; ; ids.push(whole)) {
    const at = whole.lastIndexOf('_')
    if (!/^_(?!audio$)[a-z]+$/i.test(whole.slice(at))) return ids
    whole = whole.slice(0, at)
  }
}

export const isPieceOf = (id: string, wholeId: string): boolean =>
  id !== wholeId && id.startsWith(wholeId) && wholesOf(id).includes(wholeId)

/** Whether an id is that of a clip, or of a piece of it once it is cut. */
export const isOfClip = (id: string, clipId: string | null | undefined): boolean =>
  id === clipId || Boolean(clipId && isPieceOf(id, clipId))

/** The id that a clip had before it was cut in two, or something was taken out of it or put into it. */
export const uncutId = (id: string) => id.replace(/(_([ab]|(lift|ins|ov)[LR]))+$/, '')

export const areOfOneClip = (one: string, other: string): boolean =>
  isPieceOf(one, other) || isPieceOf(other, one)
