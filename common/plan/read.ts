import { cleanedLine } from './clean'
import { NAMED_PICTURES, PLAN_KINDS, type PlanKind, planKind } from './kinds'
import { placeIn } from './place'

export interface PlanLine {
  /** As it was written, without the blanks around it. */
  raw: string
  /** Null for what is no line of a plan. */
  kind: PlanKind | null
  /** What stands in square brackets. */
  names: string[]
  rest: string
  /** Nobody knows what it is, but it speaks of a piece of a video. */
  isDoubtful?: true
}

const WORDS = (Object.keys(PLAN_KINDS) as PlanKind[])
  .flatMap((kind) => [kind, ...planKind(kind).words].map((word) => ({ kind, word: word.toLowerCase() })))
  .toSorted((a, b) => b.word.length - a.word.length)

const NAMED = new Set<string>(NAMED_PICTURES.map((word) => word.toLowerCase()))

const CLEAR =
  /(?<!(?:not|n't|never|nicht)\s+)(?:clear (?:the )?tracks?|clear(?: \p{L}{1,6})?(?=\s*[["(])|spur(?:en)? leeren)[\s:]*((?:(?:[\s,;&+]|and|und)*(?:\[[^\]]+\]|"[^"]+"|\([^)]+\)))+|[\p{L}\d ]+$)/giu
/** In brackets, or in quotes or round brackets where a colon follows. */
const NAME =
  /^[\s,→&+]*(?:(?:\d+|unter|und|and|to|zu|zwischen|between)\s+(?=\[))?(?:\[((?:[^[\]]|\[[^\]]*\])*)\]|(?:"([^"]*)"|\(([^)]*)\))(?=\s*(?:[:="[(]|,\s*["(][^:]+:)))/iu
const UNKNOWN_CLIP =
  /^[\p{L}\d -]{0,30}\[[^\]]+\]\s*:?.*(?:\s|^)(?:from|von|ab)\s+\d.*(?:for|für|to|bis|-)\s*\d/iu

const unquoted = (name: string) =>
  name
    .trim()
    .replace(/^["']|["']$/g, '')
    .trim()

/** "clear track [Main Track]", with whatever else stands around it. */
const clearedIn = (text: string): string[] =>
  [...text.matchAll(CLEAR)].flatMap(([, list = '']) => {
    const names = [...list.matchAll(/[["(]([^\]")]+)[\]")]/g)].map(([, name]) => unquoted(name!))
    return names.length > 0 ? names : [list.trim()]
  })

type Wish = Pick<PlanLine, 'names' | 'rest'> & { kind: PlanKind }

/** "Musik aus" needs no colon. */
const SWITCHED = new Set<PlanKind>(['Musik', 'Untertitel', 'Auto-Ducking'])

function kindIn(text: string): Wish | null {
  const small = text.toLowerCase()
  const known = WORDS.find(
    ({ word }) => small.startsWith(word) && !/^[\p{L}\d-]/u.test(text.slice(word.length)),
  )
  if (!known) return null
  const { kind, word } = known
  const names: string[] = []
  let rest = text.slice(word.length)
  for (let found = NAME.exec(rest); found; found = NAME.exec(rest)) {
    names.push(unquoted((found[1] ?? found[2] ?? found[3])!))
    rest = rest.slice(found[0].length)
  }
  if (names.length === 0 && NAMED.has(word)) return null
  const marked = /^\s*[:=]\s*/.exec(rest)
  if (marked) {
    rest = rest.slice(marked[0].length)
    // "Auf Box begrenzen: [Mitte] 0%,50%,100%,50%"
    const late =
      names.length === 0 && kind !== 'Musik' ? /^\[([^\]]+)\]\s+(?!(?:at|from|for)\s)(?=\S)/.exec(rest) : null
    return late ? { kind, names: [late[1]!], rest: rest.slice(late[0].length) } : { kind, names, rest }
  }
  rest = rest.trim()
  if (names.length > 0 || (rest === '' && kind === 'Untertitel')) return { kind, names, rest }
  if (SWITCHED.has(kind) && /^(?:an|aus|on|off)$/i.test(rest)) return { kind, names, rest }
  const { opens } = planKind(kind)
  // "Clip A: Main Track …" is a line, "Musik und Ton: alles ruhig" is none.
  const [, name, after = ''] = /^([^:]{1,40}):\s+(.*)$/.exec(rest) ?? []
  if (name && opens?.test(` ${after}`)) return { kind, names: [name.trim()], rest: after }
  return opens?.test(rest) ? { kind, names, rest } : null
}

/** "clear track [Main": what is there would stay in front of the new cut. */
const TORN_CLEAR = /^clear\b.*(?:\[|\btrack)/i

/** "Szenenbild [Mond]: 12 s" names something, and only edits have decibels. */
const NAMES_SOMETHING = /^[\p{L}\d /-]{1,40}\[[^\]]+\]\s*:\s*\S|:\s*[+-]?\s?\d+(?:[.,]\d+)?\s?db(?!\p{L})/iu

/** "Delete clip [B]" wishes for an edit that no line of a plan can do. */
const EDITS_CLIP =
  /^(?:delete|remove|drop|trim|shorten|move|swap|replace|(?:lösch|entfern|kürz|verschieb|tausch|ersetz)\p{L}*)\s(?:\p{L}{3}\s)?(?:clip|insert|szene|scene|shot|sticker)\s*\[/iu

/** Nobody can read it, but it is no text for people either: "Clip [Anf". */
const isDoubtful = (text: string) =>
  UNKNOWN_CLIP.test(text) ||
  NAMES_SOMETHING.test(text) ||
  EDITS_CLIP.test(text) ||
  TORN_CLEAR.test(text) ||
  WORDS.some(
    ({ kind, word }) =>
      planKind(kind).carries && text.toLowerCase().startsWith(word) && /^\s*\[/.test(text.slice(word.length)),
  )

/** "Scene 1 — Clip [A]: …" is the line of that clip. */
function withoutScene(text: string): string {
  const own = /^(?:szene|scene|shot|schritt|step)\s*\d+\s*[—:.-]\s*(.*\[.*)$/iu.exec(text)?.[1]
  return own && kindIn(own) ? own : text
}

/** "Keine Musik" is "Musik: keine". */
function withoutKind(text: string): string {
  const what = /^(?:kein(?:e[nr]?|s)?|no|without|ohne)\s+(.*)$/iu.exec(text)?.[1]?.toLowerCase()
  const known = WORDS.find(({ word }) => what === word)
  return known ? `${known.kind}: none` : text
}

const CONDITION = /(?<!\p{L})(?:if|unless|wenn|falls)(?!\p{L})|:\s*(?:nein|no|nicht|false)(?!\p{L})/iu

/** Several names belong to one wish there, or to what people read. */
const AS_ONE = new Set<PlanKind>(['Clip', 'Sprecher', 'Auto-Ducking', 'Musik', 'Grafik', 'Untertitel'])
/** "Sound [whoosh], [pop]: at 4" are two lines; "[A] → [B]" and "zwischen [A] und [B]" name one transition. */
const ofEach = (kind: PlanKind, names: string) =>
  !AS_ONE.has(kind) &&
  (/[\])"]\s*(?:[,;&+]|und|and)\s*[["(]/iu.test(names)
    ? !/zwischen|between/iu.test(names)
    : kind !== 'Übergang' && /\]\s*\[/u.test(names))

const KIND = `(?:${WORDS.map(({ word }) => word).join('|')})`
const SWITCH = String.raw`(?:kein\p{L}*|none|no|nein|aus|off|an|on|ja|yes|ohne)(?!\p{L})`
/** "…; Spur [SFX]: -3 dB", "…, [SFX]: -3 dB", "…, Untertitel: keine" */
const NEXT = new RegExp(
  String.raw`\s*[,;]\s*(?:(?:und|and)\s+)?(?<next>(?:${KIND}\s*\[[^\]]+\]\s*:|(?<named>\[[^\]]+\]\s*(?::|[+-]?\d))|${KIND}(?:\s*:)?\s+(?:${SWITCH}|\{)|(?<=^${SWITCH}[\s,;]*)${KIND}\s*:).*)$`,
  'iu',
)

/** What else stands in a line that has two wishes; "Musik an der Wand" is none. */
function nextIn({ kind, rest }: Wish) {
  const { 0: all = '', groups } = NEXT.exec(rest) ?? {}
  const { next = '', named } = groups ?? {}
  const line = named ? `${kind} ${next}` : next
  // Behind a clip's file, "[Ada]: …" says who speaks.
  return (named && AS_ONE.has(kind)) || !kindIn(line) ? null : { all, line }
}

function readLine(raw: string): PlanLine[] {
  const text = withoutKind(withoutScene(cleanedLine(raw)))
  const line = kindIn(text)
  // Music may sound crystal clear, and empties no track.
  if (line && line.kind !== 'clear track' && !/\bclear (?:the )?tracks?\b/i.test(text)) {
    const next = nextIn(line)
    if (next) return [...readLine(text.slice(0, -next.all.length)), ...readLine(next.line)]
    const isEach = ofEach(line.kind, text.slice(0, text.length - line.rest.length))
    return isEach ? line.names.map((name) => ({ raw, ...line, names: [name] })) : [{ raw, ...line }]
  }
  // "Clear the track if needed" leaves open whether it is.
  const cleared = CONDITION.test(text) ? [] : clearedIn(text)
  if (cleared.length > 0)
    return cleared.map((name) => ({ raw, kind: 'clear track', names: [name], rest: '' }))
  return [{ raw, kind: null, names: [], rest: text, ...(isDoubtful(text) && { isDoubtful: true }) }]
}

const count = (text: string, sign: string) => text.split(sign).length - 1
const LONGEST_RECORD = 80

/** Puts records together that go over several lines. */
function withWholeRecords(lines: readonly string[]): string[] {
  const whole: string[] = []
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    const next = lines.slice(at + 1).find((one) => one !== '')
    const isOpen = count(line, '{') > count(line, '}')
    const isAhead =
      /[\p{L}*]\s*:[\s*]*(?:```(?:json)?)?$/iu.test(line) && /^(?:```(?:json)?\s*)?\{?$|^\{/i.test(next ?? '')
    let text = line
    let end = at
    while ((isOpen || isAhead) && end < Math.min(lines.length - 1, at + LONGEST_RECORD)) {
      text += ` ${lines[++end]}`
      if (text.includes('{') && count(text, '{') <= count(text, '}')) break
    }
    const isWhole = end > at && text.includes('{') && count(text, '{') === count(text, '}')
    whole.push(isWhole ? text : line)
    if (isWhole) at = end
  }
  return whole
}

/** Puts the times of a clip, or its file, behind it that stand on the lines below. */
function withWholeClips(lines: readonly string[]): string[] {
  const whole: string[] = []
  for (const line of lines) {
    const before = whole.at(-1) ?? ''
    const goesOn = (/\d/.test(line) || /[—–:,-]$/.test(before)) && line !== '' && !/^(?:#|```)/.test(line)
    const clip = goesOn && !kindIn(cleanedLine(line)) ? kindIn(cleanedLine(before)) : null
    const { length, text = '' } = clip?.rest ? placeIn(clip.rest, { isFile: true }) : {}
    const isOpen =
      clip?.kind === 'Clip' &&
      (length === undefined ||
        /[—–:-]$/.test(before) ||
        (!text && /\.(?:mp4|mov|mkv|webm|m4v)\W*$/i.test(line)))
    if (isOpen) whole[whole.length - 1] = `${before} ${cleanedLine(line)}`
    else whole.push(line)
  }
  return whole
}

const LATER =
  /^[^[]{0,60}(?<!\p{L})(?:final|endgültig|revised|überarbeitet|corrected|korrigiert|version|fassung|better|besser)/iu
const LATER_PLAN =
  /(?:final|endgültig|revised|überarbeitet|corrected|korrigiert)\p{L}*\s+(?:edit(?:ing)?\s+)?(?:schnitt)?(?:plan|cut|schnitt|version|fassung)\W*$/iu

/**
 * Whoever writes a draft and then the plan means the plan; what the draft clears is cleared. "Final scene:" begins none,
 * unless the same clips follow again.
 */
function withoutDraft(lines: readonly PlanLine[]): PlanLine[] {
  const isClip = ({ kind }: PlanLine) => kind === 'Clip'
  const namesOf = (some: readonly PlanLine[]) => some.filter(isClip).flatMap(({ names }) => names)
  const at = lines.findLastIndex(({ kind, raw }, index) => {
    const after = lines.slice(index)
    if (kind !== null || !LATER.test(raw) || !after.some(isClip)) return false
    const again = new Set(namesOf(after))
    return LATER_PLAN.test(raw) || namesOf(lines.slice(0, index)).some((name) => again.has(name))
  })
  const draft = lines.slice(0, Math.max(0, at))
  if (!draft.some(isClip)) return [...lines]
  return [...draft.filter(({ kind }) => kind === 'clear track' || kind === 'Format'), ...lines.slice(at)]
}

const OF_CLIPS = new Set<PlanKind | null>(['Auf Box begrenzen', 'Übergang', 'Clip-Typ'])

/** What stands there twice is meant once, also a whole plan; a clip alone may come again, with what is said of it. */
function withoutTwins(lines: readonly PlanLine[]): PlanLine[] {
  const textOf = ({ kind, names, rest }: PlanLine) => [kind, ...names, rest].join('|')
  const said = lines.filter(({ kind }) => kind !== null)
  const half = said.length / 2
  const halves = [said.slice(0, half), said.slice(half)].map((part) => part.map(textOf).join('\n'))
  const isTwice = halves[0] === halves[1] && said.filter(({ kind }) => kind === 'Clip').length > 2
  const seen = new Set<string>()
  let clips = 0
  return lines.slice(0, isTwice ? lines.indexOf(said[half]!) : undefined).filter((line) => {
    if (line.kind === 'Clip') clips++
    if (line.kind === null || line.kind === 'Clip') return true
    const text = textOf(line) + (OF_CLIPS.has(line.kind) || line.rest.includes('[') ? clips : '')
    return !seen.has(text) && seen.add(text)
  })
}

/** The lines of a plan. Empty ones and those behind a # are for people. */
export const readPlan = (text: string): PlanLine[] =>
  withoutTwins(
    withoutDraft(
      withWholeClips(withWholeRecords(text.split(/\r\n?|\n/).map((line) => line.trim())))
        .filter((raw) => !/^#+$/.test(raw) && !/^(?:```\w*)?$/.test(raw))
        .flatMap((raw) => (raw.startsWith('#') ? { raw, kind: null, names: [], rest: '' } : readLine(raw))),
    ).filter(({ raw }) => !raw.startsWith('#')),
  )
