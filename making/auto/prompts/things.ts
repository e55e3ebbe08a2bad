import { type Entity, wholeWords } from '@/making/script'
import { nameWithDescriptor } from './people'
import { doneIn, type Seen } from './seen'

const rule = (words: string, text: string) => ({ words: wholeWords(words.split(', ')), text })

/** How things are held, so that hands and gravity look right. */
const HELD_OBJECT_RULES = [
  rule('spoon, spoons, löffel', 'the spoon held by its handle, bowl end level'),
  rule(
    'bowl, bowls, schüssel, schüsseln, schale',
    'the bowl held from beneath in the palm, level, never tipped',
  ),
  rule('jar, jars, glas, einmachglas', 'the jar gripped round its body, upright'),
  rule('cup, cups, mug, mugs, tasse, tassen, becher', 'the cup held by its handle, upright'),
  rule(
    'glass of, drinking glass, wine glass, wineglass, trinkglas, weinglas',
    'the glass held round its side, upright',
  ),
  rule('bottle, bottles, flasche, flaschen', 'the bottle gripped round its neck or body, upright'),
  rule('plate, plates, teller, tellers', 'the plate carried flat on the open palm'),
  rule('knife, knives, messer', 'the knife held by its handle, blade pointing away, never towards the body'),
  rule(
    'phone, phones, handy, handys, smartphone, smartphones, telefon',
    'the phone held flat in one hand, screen towards the face',
  ),
  rule('chopstick, chopsticks, stäbchen', 'the chopsticks held in one hand near their top, tips together'),
  rule(
    'pen, pens, pencil, pencils, stift, stifte',
    'the pen held between thumb and two fingers near its tip',
  ),
  rule('bag, bags, tasche, taschen', 'the bag carried by its handles or strap, hanging under gravity'),
  rule(
    'lid, lids, cap, caps, deckel',
    'the lid turned with the fingertips, the other hand steadying the container',
  ),
]

export const handsRules = (text: string): string =>
  HELD_OBJECT_RULES.filter(({ words }) => words.test(text))
    .map((one) => one.text)
    .join('; ')

/** What somebody carries and a text speaks of. */
export function gearInUse({ gear }: Pick<Entity, 'gear'>, text: string): string {
  const told = text.toLowerCase()
  const isTold = (word: string) => word.length > 3 && new RegExp(`(?<![\\p{L}\\p{N}])${word}`, 'u').test(told)
  return gear
    .split(/\s*[,;]\s*|\s+(?:and|und)\s+/i)
    .filter((item) => (item.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).some(isTold))
    .join(', ')
}

/** Everything that has to stay one thing of one shape. */
export function objectsInShot({ shot, entities }: Pick<Seen, 'shot' | 'entities'>): string[] {
  const things = entities
    .filter(({ kind }) => kind === 'object')
    .map((thing) => {
      const { must } = thing
      return nameWithDescriptor(thing) + (must.length > 0 ? `: ${must.join(', ')}` : '')
    })
  const carried = entities.flatMap((person) => {
    const gear = person.kind === 'character' ? gearInUse(person, doneIn(shot)) : ''
    return gear ? [`${person.name}'s ${gear}`] : []
  })
  return [...things, ...carried]
}
