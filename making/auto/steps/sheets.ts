/*
 * Collects the pictures that keep figures, things and places alike, and draws those that are
 * lacking. Pictures that exist already are gathered first: inherited ones, then photos, then what
 * the film gives. Faces and sheets follow while the card is held for drawing. All of it goes
 * through one shelf and the state of the run, which is why the counts at the end are taken from
 * the state and not from the run passed in.
 */
import type { AutoStep } from '../deps'
import { factsOf, missingShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines, withCard } from '../room'
import { createPictureCheck } from '../sheets/check'
import { drawSheets } from '../sheets/drawSheets'
import { drawFaces } from '../sheets/faces'
import { hasFilm, readFilm } from '../sheets/film'
import { inheritPictures } from '../sheets/known/inherit'
import { findPhotos } from '../sheets/known/photos'
import { wantsSheets } from '../sheets/mode'
import { countPackImages } from '../sheets/needed'
import { createPainter } from '../sheets/painter'
import { createShelf } from '../sheets/shelf'

/** A clip that is made once more takes the pictures that are there. */
const needsSheets = (run: AutoVideoManifest): boolean =>
  factsOf(run).startImages && missingShots(run).length > 0 && Object.keys(run.shotHistory ?? {}).length === 0

/**
 * Counts pictures, not entities: a pack with two views and another with one make 3.
 */
const viewsOf = ({ references }: AutoVideoManifest) =>
  Object.values(references.packs).reduce((sum, pack) => sum + Object.keys(pack).length, 0)

/** Draws everybody, everything and every place of a film, so that they look the same in all clips. */
export const sheets: AutoStep = {
  id: 'sheets',
  label: () => 'Figuren und Orte werden gezeichnet',
  cost(run, deps) {
    const { imageEngine } = factsOf(run)
    if (!run.estimate || !imageEngine?.costPerImageUsd || !needsSheets(run)) return []
    const isSheet = wantsSheets(run, deps)
    // In sheet mode an entity costs one picture, so packs are counted; otherwise each view was a
    // picture of its own.
    const drawn = isSheet ? Object.keys(run.references.packs).length : viewsOf(run)
    const left = countPackImages(run.storyboard!, { engine: imageEngine, isSheet }) - drawn
    // Packs may hold more than is needed, which must not lower the costs of the film. With 10
    // needed and 4 drawn, 6 are paid for; with 12 drawn, none.
    const usd = Math.max(0, left) * imageEngine.costPerImageUsd
    return usd > 0 ? [{ what: 'Bilder von Figuren und Orten', provider: imageEngine.name, usd }] : []
  },
  async run(run, deps, ctl) {
    if (!needsSheets(run) || !deps.drawPicture) return {}
    const shelf = createShelf(deps, ctl)
    const { redrawSheets = [], otherSheets } = run
    if (redrawSheets.length > 0) {
      // Has to come before the shelf is asked what it knows, or the old sheets would count as
      // present and nothing would be redrawn.
      await shelf.forget(redrawSheets, otherSheets)
      // Emptying the list in the same write that notes the change keeps a resumed run from
      // forgetting the new sheets again. The set keeps an entity that is redrawn twice from being
      // listed twice.
      await ctl.keep(({ changedSheets = [] }) => ({
        changedSheets: [...new Set([...changedSheets, ...redrawSheets])],
        redrawSheets: [],
      }))
    }
    const known = await Promise.all(run.storyboard!.entities.map(({ id }) => shelf.known(id)))
    // Leaves before any engine is released. A storyboard without entities ends here too, since the
    // test holds for an empty list.
    if (known.every((keys) => keys.includes('sheet'))) return {}

    deps.tell({ phase: 'packs', status: 'running', done: 0, total: 0 })
    await releaseEngines(deps, ctl, { chatModel: true, needsRoom: factsOf(run).imageEngine!.local })
    const painter = createPainter(deps, ctl)
    const check = createPictureCheck(deps, ctl, painter.warn)
    await inheritPictures(ctl.state(), deps, shelf)
    const isAfterFilm = hasFilm(ctl.state(), deps)
    await findPhotos(deps, ctl, shelf, { hasFilm: isAfterFilm })
    const film = await readFilm(deps, ctl, shelf)
    // Models that see have looked at it; now the card is for those that draw.
    if (isAfterFilm) await releaseEngines(deps, ctl, { chatModel: true })

    const tools = { painter, check, shelf }
    const drawAll = async () => {
      await drawFaces(film, deps, ctl, tools)
      const draw = () => drawSheets(film, deps, ctl, tools)
      let { drawn, total } = await draw()
      // Another engine is tried only if there was something to draw and not one picture came out;
      // a partial result is kept. Faces are drawn once, outside this loop.
      while (total > 0 && drawn === 0 && (await painter.switchEngine())) ({ drawn, total } = await draw())
    }
    // The check is closed while the card is still held, and also when drawing fails.
    await withCard(deps, () => drawAll().finally(() => check.close()))
    const packViews = viewsOf(ctl.state())
    const packEntities = Object.keys(ctl.state().references.packs).length
    if (packEntities === 0) await painter.startOver()
    deps.tell({ phase: 'packs', status: 'done', done: packViews, total: packViews, entities: packEntities })
    return { packViews, packEntities }
  },
}
