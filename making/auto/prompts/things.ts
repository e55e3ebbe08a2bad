import { type Entity, type Shot, wholeWords } from '@/making/script'
import { nameWithDescriptor } from './people'
import { doneIn, type Seen } from './seen'

/** How things are held, so that hands look right; none says upright, since people drink and pour. */
const HELD: readonly (readonly [things: string, how: string])[] = [
  ['spoon, spoons, löffel', 'the spoon held by its handle'],
  ['bowl, bowls, schüssel, schüsseln, schale', 'the bowl held from beneath in the palm'],
  ['jar, jars, glas, einmachglas', 'the jar gripped round its body'],
  ['cup, cups, mug, mugs, tasse, tassen, becher', 'the cup held by its handle'],
  ['glass, glasses, wineglass, trinkglas, weinglas', 'the glass held round its side'],
  ['bottle, bottles, flasche, flaschen', 'the bottle gripped round its neck or body'],
  ['plate, plates, teller', 'the plate carried flat on the open palm'],
  ['knife, knives, messer', 'the knife held by its handle, blade pointing away, never towards the body'],
  ['phone, phones, handy, smartphone, telefon', 'the phone held in one hand'],
  ['chopstick, chopsticks, stäbchen', 'the chopsticks held in one hand near their top, tips together'],
  ['pen, pens, pencil, pencils, stift, stifte', 'the pen held between thumb and two fingers near its tip'],
]
const HELD_RULES = HELD.map(([things, how]) => ({
  things: new RegExp(`${wholeWords(things.split(', ')).source}$`, 'iu'),
  how,
}))

/** "Cups" of "two cups of tea", and "pieces" of "pieces of the cup". */
const thingIn = (held: string) => held.replaceAll('_', ' ').split(/ (?:of|with|full|mit|voller) /)[0]!

/** For what somebody has in their hands at each of these moments, and neither drops nor takes between them. */
export function handsRules({ entityIds, state }: Shot, ...moments: ('start' | 'end')[]): string {
  const held = moments.map((moment) =>
    entityIds.flatMap((id) => state?.[moment][id]?.holding ?? []).map(thingIn),
  )
  return HELD_RULES.filter(({ things }) => held.every((all) => all.some((thing) => things.test(thing))))
    .map(({ how }) => how)
    .join('; ')
}

/** What somebody carries and a text speaks of. */
export function gearInUse({ gear }: Pick<Entity, 'gear'>, text: string): string {
  const told = text.toLowerCase()
  const isTold = (word: string) => word.length > 3 && new RegExp(`(?<![\\p{L}\\p{N}])${word}`, 'u').test(told)
  return gear
    .split(/\s*[,;]\s*|\s+(?:and|und)\s+/i)
    .map((item) => item.replace(/^(?:an?|the)\s+/i, ''))
    .filter((item) => (item.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).some(isTold))
    .join(', ')
}

/** Everything that is to look as it does, whatever happens to it; by its name where its looks are told beside it. */
export function objectsInShot(
  { shot, entities }: Pick<Seen, 'shot' | 'entities'>,
  { isDescribed = false } = {},
): string[] {
  const things = entities
    .filter(({ kind }) => kind === 'object')
    .map((thing) => {
      const { name, must } = thing
      return (
        (isDescribed ? name : nameWithDescriptor(thing)) + (must.length > 0 ? `: ${must.join(', ')}` : '')
      )
    })
  const carried = entities.flatMap((person) => {
    const gear = person.kind === 'character' ? gearInUse(person, doneIn(shot)) : ''
    return gear ? [`${person.name}'s ${gear}`] : []
  })
  return [...things, ...carried]
}
