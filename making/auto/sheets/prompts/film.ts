/*
 * Wording for pictures that are drawn after frames of a reference film. Each clause tells what to
 * take from the frames and what to leave out: a place loses its people, an object its hands and
 * room, a person the furniture. The clauses refer to supplied pictures by number, so the order in
 * which the frames are attached has to match. `styleFrameWording` works on a finished prompt
 * instead and swaps the studio light and background for those of a style picture, which depends on
 * the exact phrases in `STUDIO`.
 */
import type { Entity, ReferenceItem } from '@/making/script'
import { linesOf, onlyThePersonClause } from './clauses'

/**
 * Two pictures are the most that it names: a count of 1 gives "picture 1", and 2 or more gives
 * "pictures 1 and 2".
 */
const pictures = (count: number) => (count > 1 ? 'pictures 1 and 2' : 'picture 1')

/** Film pictures of a place have people in them. */
export const placeFromFilmClause = (count: number): string =>
  `THE PLACE AS IT IS IN THE REFERENCE FILM: ${pictures(count)}. Draw this same place — architecture, walls, windows, banners, floor, furniture, light and colours — as a wide view. The pictures are for the ROOM only. The place is empty: every person and figure is removed, and what is behind them is drawn in their place. Nobody is in the picture, not even far away.`

/**
 * Speaks of the background "asked for above", so it has to follow a prompt that names one. An
 * empty name becomes "THE OBJECT".
 */
export const objectFromFilmClause = ({ name }: Pick<Entity, 'name'>, count: number): string =>
  `${name || 'THE OBJECT'} AS IT IS IN THE REFERENCE FILM: ${pictures(count)}. Draw this same object exactly as the film shows it — shape, size, materials, colours, decoration and markings — alone and whole on the neutral background asked for above. People, hands and the room are left out.`

/**
 * Begins with a space, because it follows directly on the sentence before it.
 */
const OTHER_MOMENTS =
  ' The other pictures show this person in other moments and from other angles: use all of them for the exact face, hair, crown or headwear, glasses, clothes and their details.'

/**
 * Picture 1 has to be the frame that shows the person best, as pose and background come from the
 * text above it. `hasMore` may only be true when further pictures of the same person are attached,
 * since the added sentence relies on them.
 */
export const personFromFilmClause = (
  items: readonly ReferenceItem[] | undefined,
  { hasMore }: { hasMore: boolean },
): string =>
  `THIS PERSON AS SEEN IN THE REFERENCE FILM: picture 1. Draw this same person — face, hair, age, build, clothes and colours — in the pose and on the background asked for above.${onlyThePersonClause(items)}${hasMore ? OTHER_MOMENTS : ''}`

/** A view of a room from a frame in which people may have been painted over. */
export const roomFromFilmPrompt = ({ name }: Entity, { masked }: { masked: boolean }): string =>
  linesOf(
    masked &&
      'The flat grey patches are holes where people stood: fill them seamlessly with the floor, walls, pillars and architecture around them.',
    `${name} AS THE REFERENCE FILM SHOWS IT, from exactly this camera position: the same architecture, pillars, arches, windows, walls, floor, banners, flags, furniture and light, drawn as a wide, sharp, clean picture.`,
    'The place is empty: everyone who stands, sits, kneels or lies there is removed, and what is behind them is drawn. Nobody, not even far away; no subtitles, no text.',
    'Add nothing the picture does not show.',
  )

/** A picture that lends its look lights the subject in place of the studio. */
export const styleFrameWording = (prompt: string): string =>
  prompt
    .replace(
      /soft even (?:studio )?lighting/gi,
      'light, colours and lens as in the style picture, but clean and sharp',
    )
    .replace(/neutral studio background/gi, 'plain uncluttered background')
