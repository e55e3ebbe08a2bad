import { expect, test } from 'vitest'
import { cameraClassOf, cameraMinSeconds, nextCameraMove } from './camera'
import { countStrongMotionVerbs, hasMotionVerb, hasStrongMotionVerb, leadsWithTravelVerb } from './motion'

test.each([
  ['slow orbit around the tower', 'arc', 5, 'point-of-view forward', 'pan across'],
  ['soundtrack swells', 'track', 4.5, 'push in', 'orbit'],
  ['slide sideways', 'lateral', 4, 'crane up to reveal', 'track alongside'],
  ['still', null, 0, 'crane up to reveal', 'track alongside'],
])('camera "%s"', (camera, name, seconds, next, second) => {
  expect(cameraClassOf(camera)).toBe(name)
  expect(cameraMinSeconds(camera)).toBe(seconds)
  expect(nextCameraMove(camera)).toBe(next)
  expect(nextCameraMove(camera, 2)).toBe(second)
})

test.each([
  ['Er rennt über die Brücke und dreht sich um', 2, true],
  ['Sie läuft', 0, false],
  ['In the cold grey morning she walks', 0, false],
  ['the boat sways, then lifts over the wave', 1, false],
])('movement in "%s"', (text, strong, travels) => {
  expect(countStrongMotionVerbs(text)).toBe(strong)
  expect(leadsWithTravelVerb(text)).toBe(travels)
})

test('a stirring is a movement, not a strong one', () => {
  expect(hasMotionVerb('das Gras wiegt sich')).toBe(true)
  expect(hasStrongMotionVerb('das Gras wiegt sich')).toBe(false)
})
