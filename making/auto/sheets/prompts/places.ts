import { anchorWithPosition, type Entity, placeAnchors, type StyleBible } from '@/making/script'
import { cleanStyleText, withoutPeople } from '../../prompts/look'
import { labelled } from '../../prompts/words'
import { linesOf, ONE_PICTURE } from './clauses'

const anchorsOf = (place: Entity) =>
  placeAnchors(place)
    .map((anchor) => anchorWithPosition(anchor))
    .join('; ')

export const environmentMasterPrompt = (place: Entity, styleBible: StyleBible): string =>
  linesOf(
    `CANONICAL ENVIRONMENT REFERENCE — ${place.name}.`,
    `${place.name}: ${place.descriptor || place.name}`,
    labelled('ANCHOR OBJECTS, each in exactly this position: ', anchorsOf(place), '.'),
    labelled('LIGHTING: ', place.lighting),
    labelled('Always: ', place.must.join('; '), '.'),
    'A clear establishing view in which the whole spatial layout is easy to read: all major architectural anchors, doors, windows, permanent furniture and distinctive objects are visible.',
    'Natural eye-level camera, moderate perspective, minimal wide-angle distortion.',
    'THE PLACE IS EMPTY — no people, no animals.',
    labelled('STYLE: ', cleanStyleText(withoutPeople(styleBible))),
    'This is a production design reference: spatial clarity, architectural consistency and object placement come first.',
    ONE_PICTURE,
  )

const DIRECTIONS = {
  left: 'rotated roughly 90 degrees to the left of the canonical view',
  right: 'rotated roughly 90 degrees to the right of the canonical view',
  opposite: 'rotated 180 degrees, looking back from the opposite side of the canonical view',
} as const

export type PlaceDirection = keyof typeof DIRECTIONS

export const environmentDirectionPrompt = (place: Entity, direction: PlaceDirection): string =>
  linesOf(
    `${place.name}, seen in ANOTHER DIRECTION: the camera is ${DIRECTIONS[direction]}.`,
    'The picture shows a different part of the same place: a different wall, different things in front of the camera. It must NOT repeat the view of the other picture.',
    'The same architecture style, wall and floor materials, colours, banners, light, time of day and overall style as in the picture of the place. Things that were behind the old camera are now visible and belong to the same place.',
    labelled('The anchor objects stay exactly where they are: ', anchorsOf(place), '.'),
    labelled('The light is unchanged: ', place.lighting, '.'),
    'Realistic spatial relationships and occlusion. Nothing permanent is added, removed, moved or redesigned; no people, no new props, no architectural changes.',
    ONE_PICTURE,
  )
