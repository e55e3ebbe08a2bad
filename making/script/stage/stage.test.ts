/*
 * Checks who stands where from shot to shot and from scene to scene. The first tests send a small
 * model answer through storyboardFromModel and look at the continuity it leaves in the shots; the
 * later ones call advanceStaging and keepSides directly. Those work on shots made by hand with
 * just a few fields, hence the casts.
 */
import { expect, test } from 'vitest'
import { placeMemoryByEnvironment } from '../continuity/placeMemory'
import type { Entity, Scene, Shot, Side } from '../records'
import { storyboardFromModel } from '../storyboard'
import { keepSides } from './flips'
import { advanceStaging } from './staging'

const entities = [
  { id: 'anna', kind: 'character', name: 'Anna', descriptor: 'a' },
  { id: 'ben', kind: 'character', name: 'Ben', descriptor: 'b' },
  {
    id: 'yard',
    kind: 'environment',
    name: 'Yard',
    descriptor: 'c',
  },
]

/**
 * Each argument holds the shots of one scene, and all the scenes play in the yard.
 */
const read = (...scenes: object[][]) =>
  storyboardFromModel({ entities, scenes: scenes.map((shots) => ({ environment_id: 'yard', shots })) })
    .storyboard!

const stage = (id: string, side: string, more = {}) => ({ id, side, ...more })

test('the next scene in a place starts where people stood, and what was broken stays broken', () => {
  const { scenes } = read(
    [
      {
        action: 'Anna breaks the door',
        entity_ids: ['anna', 'ben'],
        stage: [stage('anna', 'left', { faces: 'right' }), stage('ben', 'right')],
        changes: ['the door is broken'],
        ends_with: 'splinters on the floor',
      },
      { action: 'She looks up', entity_ids: ['anna'] },
    ],
    [{ action: 'Anna turns', entity_ids: ['anna'] }],
  )
  expect(scenes[0]!.shots[1]!.continuity.opensWith).toBe('splinters on the floor')
  // The second scene gives no stage, so Anna's side can come only from the scene before. Her depth
  // was never given and is "mid"; Ben isn't in this scene and so has no entry.
  expect(scenes[1]!.shots[0]!.continuity).toMatchObject({
    sides: { anna: { side: 'left', faces: 'right', depth: 'mid' } },
    stillTrue: ['the door is broken'],
    returnsTo: { placeName: 'Yard', stillTrue: ['the door is broken'] },
  })
})

test.each([
  ['noon', { anna: { side: 'left', faces: 'camera', depth: 'mid' } }],
  ['deep night', {}],
])('after noon, people stand where they stood only if it is still noon: %s', (light, sides) => {
  const shots = [{ action: 'Anna waits', entity_ids: ['anna'], stage: [stage('anna', 'left')] }]
  const scenes = [
    { environment_id: 'yard', light: 'noon', shots },
    { environment_id: 'yard', light, shots: [{ action: 'Anna turns', entity_ids: ['anna'] }] },
  ]
  const { storyboard } = storyboardFromModel({ entities, scenes })
  // Compared as a whole: after the change of light there may be no side left for anybody.
  expect(storyboard!.scenes[1]!.shots[0]!.continuity.sides).toEqual(sides)
})

test('what was carried off to another place is no longer held in the first one', () => {
  const scene = (place: string, ...changes: string[]) => ({
    environment_id: place,
    shots: [{ action: 'Anna turns', entity_ids: ['anna'], changes }],
  })
  const more = [
    { id: 'key', kind: 'object', name: 'Key', descriptor: 'd' },
    { id: 'hall', kind: 'environment', name: 'Hall', descriptor: 'e' },
  ]
  // The first scene leaves two changes in the yard. The second, in the hall, puts the key
  // elsewhere, so on the return just the open gate is still true.
  const scenes = [
    scene('yard', 'Anna holds the key', 'the gate is open'),
    scene('hall', 'the key lies in the chest'),
    scene('yard'),
  ]
  const { storyboard } = storyboardFromModel({ entities: [...entities, ...more], scenes })
  expect(storyboard!.scenes[2]!.shots[0]!.continuity.stillTrue).toEqual(['the gate is open'])
  // The same must come out when the memories are worked out from the first two scenes alone,
  // without a third that returns.
  const memories = placeMemoryByEnvironment(storyboard!.scenes.slice(0, 2), storyboard!.entities)
  expect(memories.get('yard')!.changes).toEqual(['the gate is open'])
})

test('the opposite viewpoint swaps left and right, near and far; a walk goes the way that its camera sees', () => {
  const shot = {
    action: 'Anna walks away from the camera',
    entity_ids: ['anna'],
    viewpoint: 'opposite',
    stage: [stage('anna', 'left', { depth: 'near' })],
  }
  const { continuity } = read([shot]).scenes[0]!.shots[0]!
  // Anna is staged left and near, facing the camera as nothing else is said; each of the three is
  // turned into its opposite.
  expect(continuity.sides).toEqual({ anna: { side: 'right', faces: 'away', depth: 'far' } })
  // The shot has no travel of its own, so the walk is read from its action, and it isn't turned
  // round with the sides.
  expect(continuity.direction).toMatch(/^moving AWAY from the camera/)
})

const floor = {
  anchors: [{ name: 'fountain', x: 0, z: 10.5 }],
  people: { anna: { x: 0, z: 6 }, ben: { x: 2, z: 3 } },
}
const names = new Map(entities.map((entity) => [entity.id, entity as unknown as Entity]))

// From z 6 Anna stops 1 m before the fountain at 10.5, at 9.5. Five seconds at 3 m are 15 m, so
// she runs to 21. Ben is about 3.6 m off, so she goes 2.6 m of that way, which is 0.72 of it: x =
// 2 × 0.72 ≈ 1.4 and z = 6 - 3 × 0.72 ≈ 3.8.
test.each([
  ['stops before the fountain', { subjectAction: 'Anna walks to the fountain' }, { x: 0, z: 9.5 }],
  [
    'runs three metres a second',
    { subjectAction: 'Anna runs off', travel: 'away', quantisedSeconds: 5 },
    { x: 0, z: 21 },
  ],
  ['goes up to Ben', { subjectAction: 'Anna goes over to Ben' }, { x: 1.4, z: 3.8 }],
  ['stays', { subjectAction: 'Anna nods to Ben' }, { x: 0, z: 6 }],
])('Anna %s', (_, change, point) => {
  const shot = { action: '', travel: '', target: '', entityIds: ['anna'], ...change } as unknown as Shot
  expect(advanceStaging(floor, shot, names).people.anna).toEqual(point)
})

test('people keep their sides from picture to picture, unless they walked or the camera crossed', () => {
  const shot = (side: string, more: Partial<Shot> = {}) =>
    ({ id: side, entityIds: ['ben'], viewpoint: 'master', stage: [stage('anna', side)], ...more }) as Shot
  const scene = (...shots: Shot[]) => ({ shots }) as Scene
  // keepSides returns nothing and changes the shots themselves, so the sides are read from the
  // same objects afterwards.
  const sidesOf = (placed: Side[], ...shots: Shot[]) => {
    keepSides(
      scene(...shots),
      placed.map((side) => ({ id: 'anna', side })),
    )
    return shots.map(({ stage }) => stage.map(({ side }) => side).join())
  }
  // The first picture is about Ben, so Anna had no chance to go over and is put back on the left.
  expect(sidesOf([], shot('left'), shot('right'))).toEqual(['left', 'left'])
  expect(sidesOf(['left'], shot('right'))).toEqual(['left'])
  // Here the picture before is about Anna, which lets her change sides.
  expect(sidesOf([], shot('left', { entityIds: ['anna'] }), shot('right'))).toEqual(['left', 'right'])
  expect(sidesOf([], shot('left'), shot('right', { viewpoint: 'opposite' }))).toEqual(['left', 'right'])
  const both = (one: string, other: string) =>
    shot(one, { entityIds: ['anna'], stage: [stage('anna', one), stage('ben', other)] as Shot['stage'] })
  // Anna might have moved, but Ben might not. His change turns the picture round, and Anna, who
  // changed sides too, goes back with him.
  expect(sidesOf([], both('left', 'right'), both('right', 'left'))).toEqual(['left,right', 'left,right'])
  // Ben is new in the second picture and has no side to keep, so he is turned along with Anna and
  // still stands opposite her.
  expect(sidesOf([], shot('left'), both('right', 'left'))).toEqual(['left', 'left,right'])
})
