import { LOOK_SECONDS, type Look } from './look'
import type { Person } from './people'

/** A mouth that moves less is silent. */
const SPEAKS = 0.05
/** Nobody takes over who doesn't speak clearly more. */
const CLEARLY = 1.5
/** Looks on either side that tell whether somebody speaks: words have pauses. */
const AROUND = Math.round(1 / LOOK_SECONDS)
/** The view stays with somebody for at least so many looks. */
const STAYS = Math.round(1.5 / LOOK_SECONDS)
/** Faces much smaller than the largest belong to the background. */
const IN_FRONT = 0.5

const mean = (values: readonly number[]) =>
  values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : 0

const near = (person: Person, at: number) =>
  person.slice(Math.max(0, at - AROUND), at + AROUND + 1).filter((face) => face !== undefined)

const sizeOf = (person: Person) => mean(person.filter((face) => face !== undefined).map(({ width }) => width))

/** Who matters at each look of a shot: who speaks, else who is large and near the middle. */
export function leadOf(looks: readonly Look[], everybody: readonly Person[]): (Person | undefined)[] {
  const largest = Math.max(...everybody.map(sizeOf))
  const people = everybody.filter((person) => sizeOf(person) >= IN_FRONT * largest)
  const speaks = (person: Person, at: number) => mean(near(person, at).map(({ mouth }) => mouth))
  const worth = (person: Person, at: number) =>
    mean(near(person, at).map(({ x, width }) => width * (1 - Math.abs(x - 0.5))))
  const best = (value: (person: Person) => number, among: readonly Person[]) =>
    among.toSorted((a, b) => value(b) - value(a))[0]
  let lead: Person | undefined
  let since = 0
  return looks.map((_, at) => {
    const there = people.filter((person) => near(person, at).length > 0)
    const isGone = !lead || !there.includes(lead)
    const speaker = best((person) => speaks(person, at), there)
    const level = speaker ? speaks(speaker, at) : 0
    const others = there.filter((person) => person !== speaker).map((person) => speaks(person, at))
    const isClear = level > SPEAKS && level > CLEARLY * Math.max(0, ...others)
    let next = lead
    if (isClear && (isGone || at - since >= STAYS)) next = speaker
    else if (isGone) next = best((person) => worth(person, at), there) ?? lead
    if (next !== lead) since = at
    lead = next
    return lead
  })
}
