import type { Look, SeenFace } from './look'

/** One person in a shot: the face in each look, none where it wasn't seen. */
export type Person = (SeenFace | undefined)[]

/** Looks after which a face that was lost is another one's. */
const PATIENCE = 6

const away = (one: SeenFace, other: SeenFace) => Math.hypot(one.x - other.x, one.y - other.y)

/** Links the faces of a shot from look to look: who is at nearly the same place stays the same person. */
export function peopleIn(looks: readonly Look[]): Person[] {
  const people: Person[] = []
  looks.forEach(({ faces }, at) => {
    const left = new Set(faces)
    const pairs = people.flatMap((person) => {
      const last = person.findLast((face, i) => face && at - i <= PATIENCE)
      return last ? faces.map((face) => ({ person, face, distance: away(last, face) })) : []
    })
    for (const { person, face, distance } of pairs.sort((a, b) => a.distance - b.distance)) {
      if (distance > face.width || !left.has(face) || person[at]) continue
      person[at] = face
      left.delete(face)
    }
    for (const face of left) {
      const person: Person = []
      person[at] = face
      people.push(person)
    }
  })
  return people
}
