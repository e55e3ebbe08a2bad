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

// The speech of a video is recorded apart: voices in the background would talk over it.
const VOICES = wholeWords(
  'voice,voices,calling,call,calls,call out,calls out,shout,shouts,shouting,yell,yells,yelling,talk,talks,' +
    'talking,chatter,chattering,conversation,conversations,sing,sings,singing,song,speech,speaking,laughter,' +
    'laugh,laughs,laughing,murmur,murmurs,murmuring,announcement,announcements,vendor calling,vendors calling,' +
    'stimme,stimmen,ruft,rufen,rufe,gerufe,gespräch,gespräche,gemurmel,gesang,singt,singen,redet,reden,spricht,' +
    'sprechen,lachen,gelächter,durchsage,durchsagen',
)

const ANIMALS = wholeWords(
  (
    'animal,bird,songbird,blackbird,gull,seagull,swift,swallow,sparrow,crow,raven,owl,dove,pigeon,wood pigeon,lark,' +
    'thrush,robin,finch,nightingale,magpie,jackdaw,woodpecker,cuckoo,crane,heron,stork,swan,duck,goose,geese,eagle,' +
    'hawk,falcon,buzzard,parrot,peacock,penguin,loon,kookaburra,rooster,cockerel,hen,chicken,turkey,dog,puppy,cat,' +
    'kitten,cow,calf,bull,sheep,lamb,goat,horse,donkey,pig,wolf,wolves,fox,foxes,coyote,jackal,hyena,bear,deer,stag,' +
    'elk,monkey,ape,gibbon,elephant,lion,tiger,seal,dolphin,whale,frog,toad,cricket,cicada,insect,bee,' +
    'tiere,vogel,vögel,möwe,möwen,amsel,amseln,krähe,krähen,rabe,raben,eule,eulen,käuzchen,kuckuck,nachtigall,lerche,' +
    'lerchen,kranich,kraniche,ente,enten,gans,gänse,schwäne,hahn,hähne,huhn,hühner,hund,hunde,katze,katzen,kuh,kühe,' +
    'schafe,ziegen,pferde,esel,wölfe,hirsch,hirsche,affe,affen,elefanten,frosch,frösche,grille,grillen,zikaden'
  )
    .split(',')
    .flatMap((name) => [name, `${name}s`]),
)
const OF = /^\S+\s(?:of|from|von|der|des|einer|eines)\s/i

/** They sing and call as well, and nobody takes that for speech; whoever calls a dog speaks. */
function isOfAnimals(part: string): boolean {
  const at = part.search(VOICES)
  return ANIMALS.test(part.slice(0, at)) || (OF.test(part.slice(at)) && ANIMALS.test(part))
}

export const withoutVoices = (sounds: string): string =>
  withoutParts(sounds, { test: (part) => VOICES.test(part) && !isOfAnimals(part) })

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
