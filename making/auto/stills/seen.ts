import type { Picture } from '@/common/media'
import type { ReferenceImage } from '@/making/generation'
import { cutMemoryReferences, memoryReferencesForShot, type PlannedShot } from '@/making/script'
import { loadReferenceImage } from '../manifest'
import { readShot } from '../prompts/seen'
import { sketchOf } from '../rooms/sketched'
import { packReferencesForShot } from '../sheets/references'
import type { SheetReference } from './references'
import { opensFromPrevious, type StillWork } from './work'

type Files = Pick<StillWork, 'deps' | 'ctl' | 'planned' | 'engine'>

export async function sheetsOf(
  shot: PlannedShot,
  { deps, ctl }: Files,
  { withoutPlace = false, closing = false } = {},
): Promise<SheetReference[]> {
  const { storyboard, references } = ctl.state()
  const found = packReferencesForShot(
    readShot(shot, storyboard!, closing ? 'end' : 'start'),
    references.packs,
    ({ path }) => path,
  )
  const sheets = await Promise.all(
    found
      .filter(({ of }) => !withoutPlace || of !== 'place')
      .map(async ({ sheet, label, of }) => {
        const picture = await loadReferenceImage(deps.fs, sheet.path)
        return picture && { ...picture, label, of }
      }),
  )
  return sheets.filter((sheet) => sheet !== null)
}

const SKETCH =
  'LAYOUT — a rough grey 3D sketch of THIS shot: keep its camera, and the place, size and distance of every person and thing. Draw it in the look of the other pictures, never as grey boxes; the names over the heads only say who is who, and are not drawn'
const ROOM =
  'THE LOOK OF THE FILM — keep to the light, colours, lens and background people of this room. The people of this shot come from their own sheets, never from this picture'

/** The sketch of the shot, and the film whose look it has. */
async function hintsOf(shot: PlannedShot, { deps, ctl }: Files): Promise<ReferenceImage[]> {
  const { references, referenceStyle } = ctl.state()
  const { looks = [], room = [] } = references.film ?? {}
  const sketch = await loadReferenceImage(deps.fs, sketchOf(shot, ctl.state())?.first)
  // A film that is to look otherwise takes no light and colours from there.
  const isAlike = looks.length === 0 && referenceStyle?.styleBible !== null
  const main = isAlike ? await loadReferenceImage(deps.fs, room[0]?.path) : null
  return [
    ...(sketch ? [{ ...sketch, role: 'layout' as const, label: SKETCH }] : []),
    ...(main ? [{ ...main, label: ROOM }] : []),
  ]
}

/** The pictures that earlier shots begin with; only those that are taken get read. */
function earlierStills({ ctl }: Files) {
  const { stills } = ctl.state().references
  return Object.fromEntries(
    Object.entries(stills).flatMap(([id, { path }]) => (path ? [[id, { path }]] : [])),
  )
}

const filmSoFar = (work: Files) => [work.ctl.state().storyboard!, earlierStills(work), work.planned] as const

interface Remembered extends Record<string, unknown> {
  base64?: string
  label: string
}

async function read(found: readonly Remembered[], { deps }: Files): Promise<ReferenceImage[]> {
  const pictures = await Promise.all(
    found.map(async ({ label, ...picture }) => {
      const loaded = picture.base64
        ? (picture as unknown as Picture)
        : await loadReferenceImage(deps.fs, String(picture.path))
      return loaded && { ...loaded, label }
    }),
  )
  return pictures.filter((picture) => picture !== null)
}

/** What was seen just before: a shot that goes on must not begin anew. */
export const plainMemoryOf = (shot: PlannedShot, work: Files): Promise<ReferenceImage[]> => {
  const chainOpens = opensFromPrevious(shot, work)
  return read(memoryReferencesForShot(shot, ...filmSoFar(work), { chainOpens }), work)
}

/** The same with what guides a new picture. */
export const memoryOf = async (shot: PlannedShot, work: Files): Promise<ReferenceImage[]> => [
  ...(await plainMemoryOf(shot, work)),
  ...(await hintsOf(shot, work)),
]

/** The same with the last picture of the clip before; a cut keeps the room, not who was in the picture. */
export async function memoryAfterClip(
  shot: PlannedShot,
  lastFrame: Picture | null,
  { isCut }: { isCut: boolean },
  work: Files,
): Promise<ReferenceImage[]> {
  const before = { lastFrame: lastFrame && { ...lastFrame } }
  const found = isCut
    ? cutMemoryReferences(shot, ...filmSoFar(work), before)
    : memoryReferencesForShot(shot, ...filmSoFar(work), { ...before, chainOpens: false })
  return [...(await read(found, work)), ...(await hintsOf(shot, work))]
}
