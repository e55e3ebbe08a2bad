import { secondsIn, TIME } from './values'

const ABOUT = String.raw`(?:(?:ca\.?|circa|etwa|about|~|\+)\s*)?`
const UNTIL = String.raw`(?:\s*(?:-|—|→|to|bis|until|till|through)\s*(?<to>${TIME}))`
const field = (words: string, more = '') =>
  new RegExp(String.raw`(?<![\p{L}\d])(?:${words})\s*${ABOUT}(?<time>${TIME})${more}`, 'iu')

const AT = field('at|bei|@', `${UNTIL}?`)
const FROM = field('from|von|ab', `${UNTIL}?`)
const LENGTH = field('for|für|fuer')
const RANGE = new RegExp(String.raw`(?<=^|\s)(?<time>${TIME})${UNTIL}`, 'iu')
const ALONE = new RegExp(String.raw`^\s*(?<time>${TIME})(?=\s*(?:[,;(]|$))`, 'iu')
const CLIP = new RegExp(
  String.raw`(?:(?<![\p{L}\d])(?:at|bei|over|über|during|während)\s+(?:(?:the|start of|anfang von)\s+)?)?\[\s*(?<clip>[^\]]+?)\s*\](?:\s*\+\s*(?<time>${TIME}))?`,
  'iu',
)
const word = String.raw`(?<![\p{L}\d])`
const SPAN = String.raw`(${TIME})\s*(?:\.{2,3}|…|~|-|—|→|to|bis)\s*(${TIME})`
const IS = String.raw`(?:\s*[:=]|\s+(?:at|bei))?\s*`
/** Other ways to write a piece of a file, as `from … to` and `for`. */
const PIECES = (
  [
    [String.raw`(?<!(?<![\p{L}\d])\d+\s?)${word}(?:sekunden?|seconds?)\s+(?=\d)`, ''],
    [String.raw`${word}(?:at\s+|@\s*)${SPAN}(?!.*\s(?:from|von|ab)\s)`, 'from $1 to $2'],
    [
      String.raw`[[({<"]\s*(?:(?:source|quelle)\s*:?\s*)?${SPAN}\s*(?:[,;/|]\s*${TIME}\s*)?[\])}>"]`,
      ' $1 to $2 ',
    ],
    [String.raw`(${TIME})\s*(?:\.{2,3}|…|~)\s*(${TIME})`, '$1 to $2'],
    [
      String.raw`${word}(?:(?:ganz\s+)?(?:am|zu|zum)\s+|at\s+the\s+(?:very\s+)?)(?:anfang|beginn|start|beginning)(?=\s*(?:$|[—,;(]|(?:for|für|from|von|ab)\s+\d))`,
      'at 0',
    ],
    [String.raw`${word}(?:between|zwischen)\s+(${TIME})\s+(?:and|und)\s+(${TIME})`, 'from $1 to $2'],
    [
      String.raw`${word}(?:in|start\p{L}*|begin\p{L}*)${IS}(${TIME})[\s,;|]*(?:out|end\p{L}*|stop)${IS}(${TIME})`,
      'from $1 to $2',
    ],
    [String.raw`${word}(from|to|for|von|bis|für)\s*[:=]\s*(?=${TIME})`, '$1 '],
    [String.raw`(${TIME})\s+(?:nach|after)\s+(\[[^\]]+\])`, 'at $2 + $1'],
    [String.raw`${word}(?:start\p{L}*|begin\p{L}*|in(?=\s*[:=]))${IS}(${TIME})`, 'from $1'],
    [String.raw`${word}(?:length|duration|dur|dauer|länge)\s*[:=]?\s*(${TIME})`, 'for $1'],
    [
      String.raw`(?<!(?:for|für|fuer|to|bis|~|-|—)\s*|[\p{L}\d:.,])(\d+(?:[.,]\d+)?\s?s(?:ec|ek)?\p{L}*)\s+(?:from|ab)\s+(${TIME})(?!\s*(?:to|bis|-))`,
      'from $2 for $1',
    ],
    [
      String.raw`${word}((?:from|von|ab)\s+${TIME})[\s,;(]+(\d+(?:[.,]\d+)?\s?s(?:ec|ek)?\p{L}*)(?:\s+(?:long|lang))?\)?(?=\s*(?:—|$))`,
      '$1 for $2',
    ],
  ] as const
).map(([pattern, plain]) => [new RegExp(pattern, 'giu'), plain] as const)
const withPlainPieces = (text: string) =>
  PIECES.reduce((all, [pattern, plain]) => all.replace(pattern, plain), text)
const RANGES = new RegExp(String.raw`${TIME}\s*[-—]\s*${TIME}`, 'giu')
/** A field whose value nobody can read. */
const UNREAD = /(?:^|\s)(?:at|from|for|bei|von|ab|für|fuer)\s+(?<value>.*)$/iu
/** "after [B]", "am Ende von [B]" */
const BESIDE = /(?:^|\s)(?<value>after|nach|before|vor|until|bis|(?:ende?|schluss)(?:\s+(?:of|von))?)\s*$/iu
/** "at 4, 8, 12", "at [A] and [B]": another moment, which a line doesn't have. */
const ANOTHER = new RegExp(
  String.raw`^\s*(?<value>(?:[,;&+]|and|und)\s*(?:(?:at|bei|ab|from|von)\s+)?(?:${TIME}|\[[^\]]+\]))\s*(?:$|[,;&(—]|(?:and|und|for|für)(?!\p{L}))`,
  'iu',
)
/** "from 2 or 6 s", "from 2 for s" */
const LOST_LENGTH =
  /^(?:\p{L}{0,3}\W+)?\d(?!.*\.\p{L})|\d\s?s(?:ec|ek)?(?!\p{L})|(?<!\p{L})(?:for|für|fuer|to|bis)(?!\p{L})/iu
/** "for 3 beats", "for 3 s or 4 s" */
const OTHER_UNIT =
  /(?<!\p{L})(?:for|für|at|bei|from|ab)\s+\d+(?:[.,]\d+)?\s?(?:s\p{L}*\s+)?(?:(?:frames?|bilder|beats?|bars?|takte?)(?!\p{L})|(?:or|oder)\s+\d)/iu
const LONGEST = 2000
const TAKEN = '\0'
const BEFORE_WORD = new RegExp(String.raw`${TAKEN}\s*\p{L}`, 'u')
/** "4 s + 2 s", "12:05 Spielzeit for 8 s": something of the time is left. */
const LEFT_OF_TIME = new RegExp(
  [
    String.raw`${TAKEN}\s*(?:s\p{L}*\s*)?[+—-]?\s*\d(?![\d.,]*\s?(?:db|%|bpm))`,
    String.raw`${TAKEN}\s*\(\d+(?:\.\s\p{L}|st|nd|rd|th)`,
    String.raw`${TAKEN}\s*(?!(?:und|and)\s*${TAKEN})\p{L}[^${TAKEN}(]*${TAKEN}`,
  ].join('|'),
  'iu',
)

export interface Place {
  track: string
  /** In the film. */
  at?: number
  /** Where a clip begins, or so many seconds later. */
  atClip?: { name: string; offset: number }
  /** In the source. */
  from?: number
  length?: number
  /** What stands behind the dash. */
  text: string
  /** The value of a field that can't be read. */
  unread?: string
  /** Somebody says how long it is, and nobody knows what is meant. */
  isLengthLost?: true
}

interface Options {
  fps?: number
  /** The words behind the dash name a file: times may stand there, too. */
  isFile?: boolean
  /** Whether a track is called so, also when one of its words looks like a field. */
  isTrack?: (name: string) => boolean
}

/** Where the words begin: at a dash that is no minus and stands between no two times. */
function dashIn(text: string): number {
  const ranges = [...text.matchAll(RANGES)].map(({ index, 0: all }) => [index, index + all.length] as const)
  for (const { index } of text.matchAll(/(?<=^|\s)[—-](?=\s|$)/g)) {
    const isRange = ranges.some(([start, end]) => index > start && index < end)
    if (!isRange && !/^-\s[\d.,]+\s?(?:db|%)/i.test(text.slice(index))) return index
  }
  return -1
}

function bare(text: string): string {
  const plain = text.replace(/^[\s.,;:|["(]+|[\s.,;:|\]")]+$/g, '')
  // '"4,99 €" in Gelb' keeps both of its quotes.
  return plain.split('"').length % 2 === 0 ? text.replace(/^[\s.,;:|]+|[\s.,;:|]+$/g, '') : plain
}

/** Takes the fields out of a text, in whatever order they stand. */
function fieldsIn(written: string, { fps, isFile }: Pick<Options, 'fps' | 'isFile'>) {
  const found: Omit<Place, 'track' | 'text'> = {}
  let left = written
  // Times of a file are seconds of its own, whatever the film counts.
  const inFile = Math.round(fps || 25)
  function take(
    pattern: RegExp,
    use: (value: number, groups: Record<string, string | undefined>) => void,
    rate = fps,
  ) {
    const match = pattern.exec(left)
    if (!match) return
    const { time, to } = match.groups ?? {}
    // "1 to 2 min", "30000–36000 ms"
    const unit = /^[\d.,]+$/.test(time ?? '') ? /m(?:s|in\p{L}*)\.?$/iu.exec(to ?? '') : null
    const value = time ? secondsIn(time + (unit?.[0] ?? ''), rate) : 0
    use(value, match.groups ?? {})
    const length = to ? secondsIn(to, rate) - value : 0
    if (length > 0) found.length = length
    // "from 36 to 30"
    else if (to) found.isLengthLost = true
    left = left.slice(0, match.index) + TAKEN + left.slice(match.index + match[0].length)
  }
  const as = (name: 'at' | 'from' | 'length') => (value: number) => {
    found[name] = value
  }
  take(AT, as('at'))
  take(FROM, as('from'), inFile)
  // Beside a file, "30–36" are times of that.
  const isBare = found.from === undefined && (isFile || found.at === undefined)
  if (isBare) take(RANGE, as(isFile ? 'from' : 'at'), isFile ? inFile : fps)
  take(LENGTH, as('length'))
  if (found.at === undefined && found.from === undefined)
    take(CLIP, (offset, { clip = '' }) => {
      found.atClip = { name: clip, offset }
    })
  if (Object.keys(found).length === 0) take(ALONE, as('at'))
  return { found, left, isBare }
}

/** What is said behind the dash of a line without a file is for people and searches. */
function halvesOf(text: string): [place: string, words: string] {
  const dash = dashIn(text.slice(0, LONGEST))
  const end = /["“]/.exec(text)?.index ?? text.length
  const at = Math.min(dash < 0 ? text.length : dash, end)
  return [text.slice(0, at), text.slice(at)]
}

/** Reads "Main Track at 0:12 from 41.5 for 6 s — text". */
export function placeIn(rest: string, { fps, isFile, isTrack = () => false }: Options = {}): Place {
  const about = { fps, isFile }
  const [said, words] = isFile ? [rest.slice(0, LONGEST), ''] : halvesOf(rest)
  const all = withPlainPieces(said) + words
  const line = all.slice(0, LONGEST)
  const named = /^\s*(?:\[([^\]]+)\]|"([^"]+)")\s+(?=(?:at|from|for|bei|von|ab|für)\s)/iu.exec(line)
  const dash = dashIn(line)
  const head = fieldsIn((dash < 0 ? line : line.slice(0, dash)).slice(named?.[0].length ?? 0), about)
  let text = dash < 0 ? '' : all.slice(dash + 1).trim()
  let { found } = head
  let isTwofold = false
  if (isFile && (head.isBare || found.length === undefined)) {
    const behind = fieldsIn(text, about)
    const isMore = found.length === undefined && behind.found.length !== undefined
    // "at 0 for 6 s — film.mp4 from 2": what stands beside the file is a time of its own.
    const own = behind.found.from ?? (found.from === undefined ? behind.found.at : undefined)
    // "film.mp4, ein Gespräch von 2 Freunden"
    isTwofold = own !== undefined && Object.keys(found).length > 0 && BEFORE_WORD.test(behind.left)
    if (isMore || own !== undefined || Object.keys(found).length === 0) {
      found = { ...found, ...behind.found, ...(own !== undefined && { from: own }) }
      text = behind.left.replaceAll(TAKEN, ' ').trim()
    }
  }
  const [before = '', ...after] = head.left.split(TAKEN)
  let track = named ? (named[1] ?? named[2])! : bare(before)
  const unplaced = isTrack(track) ? null : (BESIDE.exec(before) ?? UNREAD.exec(before))
  if (unplaced && !named) track = bare(before.slice(0, unplaced.index))
  const unread = unplaced ?? (isFile ? null : after.map((one) => ANOTHER.exec(one)).find(Boolean))
  const more = after.map(bare).filter(Boolean).join(' ')
  // Two pieces, and nobody knows which.
  isTwofold ||=
    isFile === true && ((head.isBare && RANGE.test(more)) || after.some((one) => /^[^(]*\d/.test(one)))
  isTwofold ||= LEFT_OF_TIME.test(head.left)
  isTwofold ||= OTHER_UNIT.test(dash < 0 ? line : line.slice(0, dash))
  return {
    ...found,
    track,
    text: [more, text].filter(Boolean).join(' '),
    ...(unread && { unread: bare(unread.groups!.value!) }),
    ...((isTwofold || (found.length === undefined && LOST_LENGTH.test(more))) && { isLengthLost: true }),
  }
}
