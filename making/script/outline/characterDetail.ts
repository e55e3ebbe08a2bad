import { quoted } from '../kinds'
import type { Entity } from '../records'
import { namedCharacters } from '../words/characters'
import { contentWords } from '../words/sameness'
import { wordsOf } from '../words/sentences'
import { adventureKitIn, handToolsIn, kitBelongsIn } from './gearWords'

const SAYS_NOTHING = new Set(
  'always never wears wearing carries carrying holds holding keeps keep with their his her'.split(' '),
)

const alike = (a: string, b: string) =>
  a === b || (a.length >= 4 && b.length >= 4 && (a.startsWith(b) || b.startsWith(a)))

function isDescribed(item: string, described: readonly string[]): boolean {
  const words = contentWords(item).filter((word) => !SAYS_NOTHING.has(word))
  return words.some((word) => described.some((other) => alike(word, other)))
}

function faultsOf({ id, animal, descriptor, wardrobe, gear, must }: Entity, topic: string): string[] {
  const faults: string[] = []
  const worn = wordsOf(wardrobe).length
  if (worn < 8 && !animal)
    faults.push(
      `"${id}" has a "wardrobe" of ${worn} words. Describe every garment with its colour and material, plus shoes and accessories — at least 8 words.`,
    )
  const kit = adventureKitIn(gear)
  if (kit.length > 0 && !kitBelongsIn(topic) && !kitBelongsIn(descriptor))
    faults.push(
      `"${id}".gear has ${quoted(kit)}, which nothing in the topic calls for. Remove it: a person carries only what they need for what they do in THIS story, often nothing.`,
    )
  const tools = handToolsIn(gear)
  if (tools.length > 0)
    faults.push(
      `"${id}".gear lists ${quoted(tools)} — a thing they USE, not a thing they wear. "gear" is only what hangs on the body in every picture (an apron, a towel over the shoulder, a watch, glasses, a bag on the shoulder). Move the tool, dish or food out of "gear": it appears in the picture that uses it.`,
    )
  const described = contentWords(`${descriptor} ${wardrobe} ${gear}`)
  for (const item of must)
    if (!isDescribed(item, described))
      faults.push(
        `"${id}".must lists ${item}, but nothing in its descriptor, wardrobe or gear describes it. "must" may only repeat a thing already described there.`,
      )
  return faults
}

/** Whether invented people are described so that every picture can draw the same ones. */
export const checkCharacterDetail = (
  entities: readonly Entity[],
  { topic = '' }: { topic?: string } = {},
): string[] =>
  namedCharacters(entities)
    .filter(({ real }) => !real)
    .flatMap((entity) => faultsOf(entity, topic))
