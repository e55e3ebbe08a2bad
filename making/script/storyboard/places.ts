import { isRecord, listIn } from '@/common/basics'
import type { Entity, Spot } from '../records'
import { cleanText, memberOf, pickEnum, textOf, wholeWords, withoutParts } from '../words/values'

type Raw = Record<string, unknown>

/** What models call the sides of a picture. */
export const SIDE_NAMES = {
  left: 'left',
  centre: 'centre',
  center: 'centre',
  middle: 'centre',
  right: 'right',
} as const
const DEPTH_WORDS = {
  front: 'front',
  near: 'front',
  foreground: 'front',
  middle: 'middle',
  mid: 'middle',
  centre: 'middle',
  center: 'middle',
  back: 'back',
  far: 'back',
  rear: 'back',
  background: 'back',
} as const

const wordIn = <T extends string>(words: Readonly<Record<string, T>>, value: unknown): T | undefined =>
  words[pickEnum(Object.keys(words), value, '')]

/** Where something stands, when the model said so. */
export function spotOf(value: unknown): Spot | undefined {
  if (!isRecord(value)) return undefined
  const side = wordIn(SIDE_NAMES, value.side)
  const depth = wordIn(DEPTH_WORDS, value.depth) ?? wordIn(DEPTH_WORDS, value.distance)
  return side || depth ? { ...(side && { side }), ...(depth && { depth }) } : undefined
}

const anchorsOf = (item: Raw) => listIn(memberOf(item, 'anchors', 'anchor_objects'))

export const anchorNames = (item: Raw): string[] =>
  anchorsOf(item)
    .map((anchor) =>
      isRecord(anchor) ? textOf(anchor, ['name', 'anchor', 'text'], 200) : cleanText(anchor, 200),
    )
    .filter(Boolean)
    .slice(0, 7)

function anchorPositions(item: Raw): NonNullable<Entity['anchorPositions']> {
  const apart = memberOf(item, 'anchor_positions', 'anchorPositions')
  const positions = new Map<string, { name: string } & Spot>()
  for (const anchor of [...anchorsOf(item), ...listIn(apart)]) {
    if (!isRecord(anchor)) continue
    const name = textOf(anchor, ['name', 'anchor', 'text', 'id'], 200)
    const spot = spotOf(anchor.position) ?? spotOf(anchor)
    if (name && spot && !positions.has(name.toLowerCase()))
      positions.set(name.toLowerCase(), { name, ...spot })
  }
  return [...positions.values()]
}

// The speech of a video is recorded apart: voices in the background would talk over it. Brooks murmur, and kettles sing.
const VOICES = wholeWords(
  'voice,voices,shout,shouts,shouting,yell,yells,yelling,talk,talks,talking,chatter,chattering,conversation,' +
    'conversations,speech,speaking,laughter,laugh,laughs,laughing,announcement,announcements,' +
    'stimme,stimmen,gespräch,gespräche,redet,reden,spricht,sprechen,lachen,gelächter,durchsage,durchsagen',
)

export const withoutVoices = (sounds: string): string => withoutParts(sounds, VOICES)

/** What only a place has. */
export function placeFields(
  item: Raw,
): Pick<Entity, 'anchors' | 'lighting' | 'ambience' | 'anchorPositions'> {
  const positions = anchorPositions(item)
  return {
    anchors: anchorNames(item),
    ...(positions.length > 0 && { anchorPositions: positions }),
    lighting: textOf(item, ['lighting', 'lighting_lock'], 400),
    ambience: withoutVoices(textOf(item, ['ambience', 'sound', 'soundscape'], 200)),
  }
}
