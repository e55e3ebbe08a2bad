import { expect, test } from 'vitest'
import { cameraClassOf, cameraMinSeconds, nextCameraMove } from './camera'
import { countStrongMotionVerbs, hasStrongMotionVerb, leadsWithTravelVerb } from './motion'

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
  ['Sie läuft', 1, true],
  ['Mira kniet sich hin und gräbt im Sand', 2, false],
  ['Paul drückt den goldenen Schlüssel in den Efeu', 1, false],
  ['Sie zieht den Stein aus dem Beet', 1, false],
  ['They go down to the river', 1, true],
  ['The golden gate shines', 0, false],
  ['In the cold grey morning she walks', 0, false],
  ['the boat sways, then lifts over the wave', 1, false],
])('movement in "%s"', (text, strong, travels) => {
  expect(countStrongMotionVerbs(text)).toBe(strong)
  expect(leadsWithTravelVerb(text)).toBe(travels)
})

test('everyday work of hands is something that happens', () => {
  const actions = [
    ...['Anna kneads the dough', 'He hugs his brother', 'She punches the bag', 'A dog digs under the fence'],
    ...[
      'The mayor signs the letter',
      'He saws a plank',
      'She hammers a nail into the wall',
      'He peels an orange',
    ],
    ...[
      'She sews a button on the coat',
      'The boy feeds the ducks',
      'He shakes her hand',
      'She strokes the cat',
    ],
    ...['The baker scoops flour', 'Waves crash over the pier', 'He ties his boots', 'She unwraps the parcel'],
    ...['The barber shaves the old man', 'He stirs the soup', 'She plants a tree', 'Two men load the truck'],
    ...[
      'Anna knetet den Teig',
      'Er umarmt seinen Bruder',
      'Der Hund gräbt unter dem Zaun',
      'Er sägt ein Brett',
    ],
    ...[
      'Sie unterschreibt den Brief',
      'Die Köchin rührt und brät den Fisch',
      'Er trägt zwei Eimer zum Stall',
    ],
    ...[
      'Sie wirft den Ball',
      'Der Friseur rasiert den alten Mann',
      'Sie näht einen Knopf an',
      'Er fängt den Fisch',
    ],
    ...[
      'Das Kind füttert die Enten',
      'Er schlägt einen Nagel ein',
      'Sie bindet ihm die Schuhe',
      'Er gibt ihr die Hand',
    ],
    ...[
      'Sie streichelt die Katze',
      'Zwei Männer beladen den Wagen',
      'Er schält eine Orange',
      'Sie trinkt das Glas leer',
    ],
    ...['Er hält an und steigt aus'],
  ]
  expect(actions.length).toBe(40)
  expect(actions.filter((action) => !hasStrongMotionVerb(action))).toEqual([])
  const still = ['The tower stands on the hill', 'Sie denkt an gestern', 'Das Gras wiegt sich']
  expect(still.filter((action) => hasStrongMotionVerb(action))).toEqual([])
})
