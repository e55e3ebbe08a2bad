import type { ImageEngine } from '@/common/generation'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import { loadReferenceImage } from '../manifest'
import { withoutEnd } from '../prompts/words'
import type { AutoVideoManifest } from '../records'
import type { PictureCheck } from './check'
import type { DrawOptions, StyleFrame } from './draw/options'
import { generateSheetPacks, type RoomView } from './draw/sheets'
import { generatePackViews } from './draw/views'
import { viewExpectation } from './judge'
import { wantsSheets } from './mode'
import type { Painter } from './painter'
import type { Shelf } from './shelf'

/** What a reference film shows of people, things and places. */
export interface FilmPictures extends Pick<DrawOptions, 'looks' | 'faces' | 'faceViews'> {
  styleFrames?: readonly StyleFrame[]
  roomFrames?: Readonly<Record<string, readonly RoomView[]>>
}

export interface DrawingTools {
  painter: Painter
  check: PictureCheck
  shelf: Shelf
}

/** Draws what is missing of everybody's pictures. Answers how many there were to draw, and how many came. */
export async function drawSheets(
  film: FilmPictures,
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  { painter, check, shelf }: DrawingTools,
  { engine = painter.engine, only }: { engine?: ImageEngine; only?: ReadonlySet<string> } = {},
): Promise<{ drawn: number; total: number }> {
  const run = ctl.state()
  const { entities } = run.storyboard!
  const storyboard = {
    ...run.storyboard!,
    entities: only ? entities.filter(({ id }) => only.has(id)) : entities,
  }
  const isSheet = wantsSheets(run, deps)
  const failures: Record<string, string> = {}
  let total = 0
  const options: DrawOptions = {
    ...film,
    shelf,
    engine,
    draw: (order) => painter.draw({ ...order, engine }),
    ratioId: factsOf(run).ratio.id,
    notes: run.notes?.sheets,
    round: run.reviews?.filter(({ stage }) => stage === 'sheets').length,
    throwIfCancelled: ctl.throwIfStopped,
    onProgress(done, all) {
      total = all
      deps.tell({ phase: 'packs', status: 'running', done, total: all })
    },
    onWarning(message, { entity, view, failed }) {
      painter.warn(message)
      if (failed && (isSheet || view === 'master')) failures[entity] = withoutEnd(message)
    },
    async rejectStill(picture, { entity, view }) {
      const one = storyboard.entities.find(({ id }) => id === entity)!
      // What the user has changed looks otherwise than its photo.
      const path = one.change ? null : run.references.photos?.[entity]?.path
      const photo = await loadReferenceImage(deps.fs, path)
      const expected = viewExpectation(one, view, { photo: photo?.base64, film: storyboard.entities })
      return check.reject(picture, expected, `${entity}/${view}`)
    },
  }
  const drawn = await (isSheet ? generateSheetPacks : generatePackViews)(storyboard, options)
  await ctl.keep({ sheetFailures: failures })
  return { drawn, total }
}
