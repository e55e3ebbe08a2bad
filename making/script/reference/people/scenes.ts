/*
 * Turns descriptions written scene by scene into one entry per person name. Each scene gives an
 * observation for every described person, ranked by how surely the words belong to them.
 * Observations are grouped by name and the best one leads. Others add their words only when they
 * rank equally and share a telling word with it. A person without any words is dropped before the
 * grouping.
 */
import { distinct, groupedBy } from '@/common/basics'
import { type Loose, listAt, numberAt, textAt } from '../read'
import type { RawPerson } from './raw'

// Words that fit half of the people in a film.
const COMMON_LOOKS = new Set(
  (
    'man men woman women person people with wearing wears dressed short long dark light hair haired face visible ' +
    'his her their the and over under has have shirt clothing clothes outfit looking looks expression serious ' +
    'older young younger elderly brown black white grey gray blue red green colored coloured textured underneath ' +
    'silver gold golden metal metallic leather velvet cloth fabric'
  ).split(' '),
)

/**
 * Only runs of four or more letters count, in any script, so "red cloak" gives just "cloak".
 */
const tellingWords = (text = '') =>
  (text.toLowerCase().match(/\p{L}{4,}/gu) ?? []).filter((word) => !COMMON_LOOKS.has(word))

const observationsIn = (scene: Loose) => {
  const persons = listAt(scene, 'objects').filter(({ kind }) => kind === 'person')
  const heightOf = (person: Loose) => numberAt(person, 'height') ?? 0
  const tallest = Math.max(0, ...persons.map(heightOf))
  return persons.flatMap((person) => {
    const parts = ['looks', 'special', 'does'].map((name) => textAt(person, name)).filter(Boolean)
    // Somebody alone gets 2; heights of 0.6 and 0.4 get 1 and 0; two people who both have 0.6 get
    // 1 each.
    const height = heightOf(person)
    // How sure it is that the words are about this person.
    const sure = persons.length === 1 ? 2 : height > 0 && height === tallest ? 1 : 0
    return parts.length > 0 ? [{ name: textAt(person, 'name'), parts, sure, height }] : []
  })
}

/** The people whom an analysis describes scene by scene, each from where they are seen best. */
export function peopleFromScenes(analysis: Loose): RawPerson[] {
  const observations = listAt(analysis, 'scenes').flatMap(observationsIn)
  return [...groupedBy(observations, ({ name }) => name)].map(([label, own]) => {
    const sorted = [...own].sort((a, b) => b.sure - a.sure || b.height - a.height)
    const best = sorted[0]!
    const telling = tellingWords(best.parts[0])
    // At a sureness of 0 nothing is added, since the words may belong to somebody else in the
    // scene.
    const agreeing = sorted
      .slice(1)
      .filter(
        ({ sure, parts }) =>
          sure > 0 && sure === best.sure && tellingWords(parts[0]).some((word) => telling.includes(word)),
      )
    return { label, looks: distinct([best, ...agreeing].flatMap(({ parts }) => parts)).join('; ') }
  })
}
