/*
 * Creates compositions, opens them, picks the one for films and changes their settings. A run
 * returns a changed copy of the document, or the same object when there is nothing to do. The
 * settings command reaches furthest: a new name travels to layers that show the composition
 * elsewhere, and a new duration moves the work area and layer ends. Its run looks the composition
 * up without testing for absence, so its check has to pass first.
 */
import { nextNumbered } from '@/common/names'
import { frameToTicks } from '@/common/time'
import { getGraphicExportMeta } from '../clip/timing'
import { valuesEqual } from '../model/checks'
import { type CompSettings, createGraphicDocument, findComp, makeComp } from '../model/document'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import { checkComp } from './guards'
import { command } from './registry'
import { areCompSettingsValid, COMP_FIELDS, INVALID_SETTINGS, isNewComp } from './settings'
import { updateItem } from './updates'

const newComp = command<CompSettings & { name?: string }>({
  id: 'comp.new',
  label: 'Neue Komposition',
  createsDocument: true,
  enabled: (_doc, _view, params) => (isNewComp(params as never) ? true : INVALID_SETTINGS),
  run(doc: GraphicDocument | null, params) {
    // There is no check before the first composition of a project.
    if (!isNewComp(params as never)) return doc as GraphicDocument
    const { name } = params
    if (!doc) {
      const made = createGraphicDocument(params)
      return name ? updateItem(made, made.items[0]!.id, (item) => ({ ...item, name })) : made
    }
    const item = makeComp(params, name ?? nextNumbered('Komposition', doc.items))
    // The new composition goes last and is opened at once.
    return { settings: { ...doc.settings, activeCompId: item.id }, items: [...doc.items, item] }
  },
})

const setActive = command<{ compId: string }>({
  id: 'comp.setActive',
  label: 'Komposition öffnen',
  enabled: (doc, _view, { compId }) => checkComp(doc, compId),
  run: (doc, { compId }) =>
    doc.settings.activeCompId === compId
      ? doc
      : { ...doc, settings: { ...doc.settings, activeCompId: compId } },
})

const setMain = command<{ compId: string }>({
  id: 'comp.setMain',
  label: 'In Filmen zeigen',
  enabled: (doc, _view, { compId }) => checkComp(doc, compId),
  // Compares with what the export reports, not with mainCompId, so a composition that is already
  // exported is not written into the settings.
  run: (doc, { compId }) =>
    getGraphicExportMeta(doc)?.compId === compId
      ? doc
      : { ...doc, settings: { ...doc.settings, mainCompId: compId } },
})

/** Where a composition lies in another one, its layer goes by its name, unless somebody gave that one of its own. */
function renamedLayers(doc: GraphicDocument, compId: string, name: string): GraphicDocument {
  // Has to be read before the composition itself is renamed. From "Intro" to "Titel", a layer
  // showing it as "Intro" follows, while one called "Logo" stays.
  const old = doc.items.find(({ id }) => id === compId)!.name
  const renamed = (layer: GraphicLayer): GraphicLayer =>
    layer.source?.compId === compId && layer.name === old ? { ...layer, name } : layer
  if (name === old) return doc
  const items = doc.items.map((item) => ({
    ...item,
    comp: { ...item.comp, layers: item.comp.layers.map(renamed) },
  }))
  return { ...doc, items }
}

type Settings = { compId: string; name?: string } & Partial<
  Pick<GraphicCompBody, (typeof COMP_FIELDS)[number]>
>

const TOO_SHORT = 'Kürzer als ein Bild: Die Dauer steht in Ticks, 254016000000 je Sekunde'

/**
 * Measures by the new frame rate if one comes along, since that decides how long one frame is.
 */
const hasFrames = ({ fps }: GraphicCompBody, settings: Settings) =>
  settings.duration === undefined || settings.duration >= frameToTicks(1, settings.fps ?? fps)

/** An area that was all of a composition stays all of it. */
function areaAfter({ duration: before, workArea: [start, end] }: GraphicCompBody, duration: number) {
  // From duration 10 to 20, [0, 10] becomes [0, 20]. From 10 to 6, [2, 10] is cut to [2, 6], and
  // [7, 9], which would lie wholly outside, becomes [0, 6].
  const isWhole = start === 0 && end >= before
  return isWhole || start >= duration ? ([0, duration] as const) : ([start, Math.min(end, duration)] as const)
}

const changeSettings = command<Settings>({
  id: 'comp.settings',
  label: 'Kompositionseinstellungen',
  // The order matters: the last check reads the composition that the first one has found.
  enabled: (doc, _view, params) => [
    () => checkComp(doc, params.compId),
    () => areCompSettingsValid(params) || INVALID_SETTINGS,
    () => hasFrames(findComp(doc, params.compId as string)!, params as Settings) || TOO_SHORT,
  ],
  run: (doc, params) =>
    updateItem(params.name ? renamedLayers(doc, params.compId, params.name) : doc, params.compId, (item) => {
      const changed = COMP_FIELDS.filter(
        (field) => params[field] !== undefined && !valuesEqual(params[field], item.comp[field]),
      )
      const name = params.name ?? item.name
      if (changed.length === 0 && name === item.name) return item
      const settings = Object.fromEntries(changed.map((field) => [field, params[field]]))
      const { duration: end, layers } = item.comp
      const workArea = areaAfter(item.comp, params.duration ?? end)
      // The settings are spread last, so what the caller passes wins over the old values.
      const longer = { ...item.comp, workArea, ...settings }
      // What lasts to the end, such as a ground, goes on to the new one; what ended before it does so ever after.
      const lasting = (layer: GraphicLayer): GraphicLayer => {
        if (layer.kind === 'precomp' || layer.hasOwnEnd) return layer
        // Going from 10 to 5, a layer ending at 6 gets hasOwnEnd. Otherwise it would count as
        // lasting to the end from now on, and a later change to 12 would stretch it. A layer
        // ending at 10 keeps that value, unmarked, and does grow to 12.
        if (layer.outPoint < end)
          return layer.outPoint < longer.duration ? layer : { ...layer, hasOwnEnd: true }
        return layer.outPoint < longer.duration ? { ...layer, outPoint: longer.duration } : layer
      }
      return { ...item, name, comp: { ...longer, layers: layers.map(lasting) } }
    }),
})

export const compCommands = [newComp, setActive, setMain, changeSettings]
