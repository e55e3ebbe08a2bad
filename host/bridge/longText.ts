/**
 * A long text that changes a little from one time to the next, on its way from a page to the host: what is new in it,
 * and where the rest stood in an earlier one. Whole, the work of a long film would hold up the page after each edit.
 */
export interface TextChange {
  id: number
  /** The text that it goes back to; null when all of it is here. */
  from: number | null
  pieces: (string | Stretch)[]
}

/** Pieces of the earlier text, without the last one named. */
type Stretch = [first: number, end: number]

interface KnownText {
  id: number
  pieces: readonly string[]
  places: Map<string, number>
}

/** An answer to a text whose earlier one is not there any more: the connection was lost in between. */
export const NOT_WHOLE = {
  success: false,
  error: 'Die Verbindung war unterbrochen.',
  isNotWhole: true,
} as const

function changeOf(id: number, pieces: readonly string[], known: KnownText | null): TextChange {
  if (!known) return { id, from: null, pieces: [...pieces] }
  const change: TextChange['pieces'] = []
  let stretch: Stretch | undefined
  for (const piece of pieces) {
    if (stretch && known.pieces[stretch[1]] === piece) {
      stretch[1]++
      continue
    }
    const place = known.places.get(piece)
    stretch = place === undefined ? undefined : [place, place + 1]
    change.push(stretch ?? piece)
  }
  return { id, from: known.id, pieces: change }
}

/** The page's end. */
export function createTextSender() {
  let lastId = 0
  /** What was sent last: the host gets all in this order. */
  let last: KnownText | null = null
  /** The latest that was sent as a whole. */
  let lastWhole = 0
  return async <Answer extends object>(
    pieces: readonly string[],
    request: (text: TextChange) => Promise<Answer>,
  ): Promise<Answer> => {
    const send = () => {
      const change = changeOf(++lastId, pieces, last)
      if (!last) lastWhole = lastId
      last = { id: lastId, pieces, places: new Map(pieces.map((piece, place) => [piece, place])) }
      return request(change)
    }
    const sent = send()
    const id = lastId
    const answer = await sent
    if (!('isNotWhole' in answer)) return answer
    // Another one may have been sent as a whole since.
    if (id >= lastWhole) last = null
    return send()
  }
}

/** The host's end, one for each page. Answers null when it lacks the earlier text. */
export function createTextReceiver() {
  const texts = new Map<number, readonly string[]>()
  return ({ id, from, pieces }: TextChange): string | null => {
    const earlier = from === null ? [] : texts.get(from)
    if (!earlier) return null
    // Nothing goes back further than what came before.
    for (const old of [...texts.keys()]) if (from === null || old < from) texts.delete(old)
    const all = pieces.flatMap((piece) => (typeof piece === 'string' ? piece : earlier.slice(...piece)))
    texts.set(id, all)
    return all.join('')
  }
}

export const sendText = createTextSender()
