/*
 * Turns the current selection into the parameters of menu commands. COMMAND_MENU_PARAMS maps a
 * command id to a builder, which reads the context and returns the entries that the menu model
 * then labels and groups. The helpers above the table work out what several builders need or what
 * takes more than a line: ids of one kind, text conversion plans, mask paths and the state of
 * roving keys. Builders run nothing; with too little selected they mostly still give an entry,
 * with undefined or empty parameters.
 */
import {
  type BezierPath,
  cornersThrough,
  fallbackTextMeasurer,
  findGraphicEffect,
  findLayer,
  findProperty,
  findTimeRemap,
  getGraphicExportMeta,
  type LayerSwitches,
  layerStretch,
  mat3Identity,
  mat3InvertAffine,
  TEXT_ANIMATOR_PROPERTIES,
  textConversionOf,
  type Vec2,
} from '@/common/graphics'
import { editorSettings, shortcutToString } from '@/ui/settings'
import { workAreaFrom } from '../editing/workArea'
import { layerHitBounds, measuredLayerTree } from '../hit'
import { firstLayer, type GraphicMenuContext } from './context'
import { newCompParams } from './newComp'

export type GraphicDialog = 'stretch' | 'sequence' | 'precompose'

export interface BuiltEntry {
  params: object
  /** In place of the command's own name. */
  label?: string
  /** Tells the entries of one command apart. */
  detail?: string
  /**
   * Wins over the section that the command itself names.
   */
  group?: string
  /**
   * Without one, the first entry of a command shows the command's own shortcut and later ones show
   * none.
   */
  shortcut?: string
  checked?: boolean
  /**
   * Shown as the title only while the entry can be chosen; otherwise the reason takes that place.
   */
  hint?: string
  /** Why it can't run, before the command itself is asked. */
  blocked?: string
  dialog?: GraphicDialog
}

/**
 * An empty list leaves the command out of the menu for this context.
 */
type Builder = (context: GraphicMenuContext) => BuiltEntry[]

const SHAPES = { rect: 'Rechteck', ellipse: 'Ellipse', star: 'Stern', polygon: 'Polygon' }

const SWITCHES: readonly [keyof LayerSwitches, string][] = [
  ['visible', 'Sichtbar'],
  ['solo', 'Solo'],
  ['locked', 'Gesperrt'],
  ['shy', 'Scheu'],
  ['fx', 'Effekte'],
  ['collapse', 'Transformationen falten'],
  ['motionBlur', 'Bewegungsunschärfe'],
]

/**
 * Counted after ids that findGraphicEffect doesn't know are dropped, so an unknown id doesn't use
 * up a place.
 */
const MOST_RECENT_EFFECTS = 5

const inComp: Builder = ({ compId }) => [{ params: { compId } }]
/** One layer has its name in the parameters, several have a list. */
const chosen = (layerIds: readonly string[]) =>
  layerIds.length > 1 ? { layerIds } : { layerId: layerIds[0] }
const ofLayers: Builder = ({ compId, layerIds }) => [{ params: { compId, layerIds } }]

/**
 * One layer decides for the whole selection. The enable and disable rows ask this same question
 * with opposite answers, so just one of the two is in the menu.
 */
const remapped = (context: GraphicMenuContext) => {
  const layer = firstLayer(context)
  return layer?.kind === 'precomp' && findTimeRemap(layer) !== null
}

/** The texts or shapes of the selection; all of it when there are none, so that the command says what it lacks. */
function idsOfKind({ comp, layerIds }: GraphicMenuContext, kind: 'text' | 'shape'): readonly string[] {
  // Without a composition nothing matches, and the ids come back as they were given.
  const alike = layerIds.filter((id) => comp && findLayer(comp, id)?.kind === kind)
  return alike.length > 0 ? alike : layerIds
}

/**
 * Works out the conversion in advance, since the text measurer is at hand here. The plans are
 * keyed by layer id; a layer that isn't a text, or for which there is no plan, keeps its place in
 * layerIds but has no key in plans.
 */
function conversion(context: GraphicMenuContext, to: 'box' | 'point') {
  const { comp, compId, time, measure } = context
  const layerIds = idsOfKind(context, 'text')
  const plans = layerIds.flatMap((id) => {
    const layer = comp && findLayer(comp, id)
    if (layer?.kind !== 'text') return []
    const plan = textConversionOf(layer, time, to, measure ?? fallbackTextMeasurer)
    return plan ? [[id, plan] as const] : []
  })
  return { compId, layerIds, to, t: time, plans: Object.fromEntries(plans) }
}

/** The box around what a layer shows, as a path. An adjustment layer works on the whole picture. */
function layerBoundsMaskPath({ doc, comp, compId, time, measure }: GraphicMenuContext, layerId?: string) {
  // The result is undefined whenever no box can be found, and mask.add relies on that to tell
  // which layers have a path.
  if (!doc || !comp || !compId || !layerId) return undefined
  const frame = measuredLayerTree(doc, compId, [layerId], time)
  const shown = frame.layers.find(({ id }) => id === layerId)
  const isAll = shown?.source.kind === 'adjustment'
  const box = isAll
    ? { x: 0, y: 0, w: comp.width, h: comp.height }
    : shown && layerHitBounds(shown.source, measure ?? fallbackTextMeasurer)
  // The box of an adjustment layer is in composition coordinates and has to be brought into the
  // layer's own. With a picture 1920 wide and a layer moved 100 to the right, its left and right
  // edges become -100 and 1820. Other boxes are used as they are.
  const toLayer = isAll ? mat3InvertAffine(shown.world) : mat3Identity()
  // Written as a negation so that a NaN side is turned away as well as zero or a negative one.
  if (!box || !toLayer || !(box.w > 0 && box.h > 0)) return undefined
  const vertices = cornersThrough(toLayer, box)
  // Zero tangents make the sides straight. Both tangent lists are this same array, so changing one
  // in place would change the other.
  const none = vertices.map((): Vec2 => [0, 0])
  return { vertices, inTangents: none, outTangents: none, closed: true } satisfies BezierPath
}

/**
 * Only keys on the same layer and property as the first one count; the rest of the selection is
 * left out. The entry is a toggle: it is checked when all these keys rove, and then offers to turn
 * that off. If two of three rove, it is unchecked and sets roving to true for all three.
 */
function rovingMenuEntry({ comp, compId, keyRefs }: GraphicMenuContext): BuiltEntry {
  const [first] = keyRefs
  const alike = keyRefs.filter(({ layerId, path }) => layerId === first?.layerId && path === first.path)
  const keyIds = alike.map(({ keyId }) => keyId)
  const layer = comp && findLayer(comp, first?.layerId)
  const keys = (layer && first && findProperty(layer, first.path)?.keys) || []
  // The length is checked because every() is true for an empty list, which would show a check mark
  // with no key selected.
  const isRoving = keyIds.length > 0 && keyIds.every((id) => keys.find((key) => key.id === id)?.roving)
  return {
    params: { compId, layerId: first?.layerId, path: first?.path, keyIds, roving: !isRoving },
    checked: isRoving,
  }
}

/**
 * One roving key in the selection is enough, unlike in rovingMenuEntry, where all must rove; this
 * only decides whether the easing entries carry their hint.
 */
const hasRovingKey = ({ comp, keyRefs }: GraphicMenuContext) =>
  keyRefs.some(({ layerId, path, keyId }) => {
    const layer = comp && findLayer(comp, layerId)
    const leaf = layer && findProperty(layer, path)
    return leaf?.keys.find(({ id }) => id === keyId)?.roving === true
  })

/** The film editor's key, which does the same here. */
export const ownKey = (command: string) =>
  shortcutToString(editorSettings.getShortcut(command)).replace('ctrl', 'mod')

/** How each command of the menus gets its parameters from the selection; commands without a row are in no menu. */
export const COMMAND_MENU_PARAMS: Readonly<Record<string, Builder>> = {
  'comp.new': ({ comp }) => [{ params: newCompParams(comp) }],
  'comp.setActive': ({ comps, compId }) =>
    comps.map(({ id, name }) => ({ params: { compId: id }, detail: name, checked: id === compId })),
  'comp.setMain': ({ comps, doc }) =>
    comps.map(({ id, name }) => ({
      params: { compId: id },
      detail: name,
      checked: id === getGraphicExportMeta(doc)?.compId,
    })),
  'comp.settings': ({ comp, compId, time }) => {
    // The order must match that of the three labels below, since the index pairs them. The last
    // area spans the whole composition; without a composition the entries stay, with an undefined
    // work area.
    const areas = comp
      ? [workAreaFrom(comp, 'start', time), workAreaFrom(comp, 'end', time), [0, comp.duration]]
      : []
    return [
      { label: 'Arbeitsbereich hier beginnen', shortcut: ownKey('playback.setInPoint') },
      { label: 'Arbeitsbereich hier beenden', shortcut: ownKey('playback.setOutPoint') },
      { label: 'Arbeitsbereich zurücksetzen' },
    ].map((entry, index) => ({
      ...entry,
      params: { compId, workArea: areas[index] },
      group: 'Arbeitsbereich',
    }))
  },
  'layer.new.solid': ({ compId }) => [{ params: { compId, color: '#808080' } }],
  'layer.new.shape': ({ compId }) =>
    Object.entries(SHAPES).map(([type, detail]) => ({ params: { compId, shape: { type } }, detail })),
  'layer.new.text': inComp,
  'layer.new.null': inComp,
  'layer.new.adjustment': inComp,
  'layer.new.precomp': ({ compId, comps }) => {
    // The current composition is left out so that it isn't offered as its own source. If no other
    // exists, a single entry without sourceCompId remains.
    const others = comps.filter(({ id }) => id !== compId)
    if (others.length === 0) return [{ params: { compId } }]
    return others.map(({ id, name }) => ({ params: { compId, sourceCompId: id }, detail: name }))
  },
  'layer.delete': ofLayers,
  'layer.duplicate': ofLayers,
  'layer.reorder': ({ compId, comp, layerIds }) => [
    { params: { compId, ...chosen(layerIds), toIndex: 0 }, detail: 'Ganz nach vorne' },
    {
      params: { compId, ...chosen(layerIds), toIndex: Math.max(0, (comp?.layers.length ?? 0) - 1) },
      detail: 'Ganz nach hinten',
    },
  ],
  'layer.switch': (context) => {
    const layer = firstLayer(context)
    return SWITCHES.map(([name, detail]) => {
      // The first layer sets the check mark and the new value for the whole selection. If it is
      // visible and a second one is hidden, both get visible: false. With no layer the switch
      // counts as off.
      const isOn = layer?.switches[name] ?? false
      return {
        params: { compId: context.compId, ...chosen(context.layerIds), switch: name, value: !isOn },
        detail,
        checked: isOn,
      }
    })
  },
  'layer.stretch': (context) => {
    const { compId, layerIds } = context
    const layer = firstLayer(context)
    // Puts the present stretch of the first layer into the parameters for the dialog, or 100 when
    // there is no layer.
    const stretch = layer ? layerStretch(layer) : 100
    return [{ params: { compId, layerIds, stretch }, label: 'Dehnung…', dialog: 'stretch' }]
  },
  'layer.reverse': ofLayers,
  'layer.freezeFrame': ofLayers,
  'layer.timeRemap.enable': (context) => (remapped(context) ? [] : ofLayers(context)),
  'layer.timeRemap.disable': (context) => (remapped(context) ? ofLayers(context) : []),
  'layer.sequence': ({ compId, layerIds }) => [
    {
      params: { compId, layerIds, mode: 'end', offsetFrames: 0, overlapFrames: 0 },
      label: 'Ebenen sequenzieren…',
      dialog: 'sequence',
      ...(layerIds.length === 1 && { blocked: 'Mindestens zwei Ebenen auswählen' }),
    },
  ],
  'layer.precompose': ({ compId, layerIds }) => [
    { params: { compId, layerIds }, label: 'Vorkomponieren…', dialog: 'precompose' },
  ],
  'mask.add': (context) => {
    const { compId, layerIds } = context
    const paths = layerIds.map((id) => [id, layerBoundsMaskPath(context, id)] as const)
    const drawn = paths.filter(([, path]) => path)
    // Several layers with a path go in as a list with a map from id to path, and those without one
    // are dropped. Of three selected layers where one shows nothing, two get a mask.
    if (drawn.length > 1)
      return [{ params: { compId, layerIds: drawn.map(([id]) => id), paths: Object.fromEntries(drawn) } }]
    // With one drawable layer that one is used, wherever it stands in the selection. With none,
    // the first selected layer goes in with an undefined path, and with nothing selected both
    // values are undefined.
    const [layerId, path] = drawn[0] ?? paths[0] ?? []
    return [{ params: { compId, layerId, path } }]
  },
  'effect.add': ({ compId, layerIds, effectRecent }) =>
    effectRecent
      .flatMap((id) => findGraphicEffect(id) ?? [])
      .slice(0, MOST_RECENT_EFFECTS)
      .map(({ id, label }) => ({
        params: { compId, layerIds, effectId: id },
        label,
        group: 'Zuletzt verwendet',
      })),
  'text.animator.add': (context) =>
    TEXT_ANIMATOR_PROPERTIES.map(({ name, label }) => ({
      params: { compId: context.compId, layerIds: idsOfKind(context, 'text'), properties: [name] },
      label,
    })),
  'text.convert': (context) => [
    { params: conversion(context, 'box'), label: 'In Absatztext konvertieren' },
    { params: conversion(context, 'point'), label: 'In Punkttext konvertieren' },
  ],
  'shape.toPath': (context) => [
    { params: { compId: context.compId, ...chosen(idsOfKind(context, 'shape')), t: context.time } },
  ],
  'effect.removeAll': ofLayers,
  'keys.delete': ({ compId, keyRefs }) => [{ params: { compId, keyRefs } }],
  'keys.easyEase': (context) => {
    const { compId, keyRefs } = context
    const hint = hasRovingKey(context) ? 'Roving-Keyframes sind linear' : undefined
    return [
      { params: { compId, keyRefs, side: 'both' }, hint },
      { params: { compId, keyRefs, side: 'in' }, detail: 'Eingang', shortcut: 'Shift+F9', hint },
      { params: { compId, keyRefs, side: 'out' }, detail: 'Ausgang', shortcut: 'Mod+Shift+F9', hint },
    ]
  },
  'keys.setRoving': (context) => [rovingMenuEntry(context)],
  'keys.setInterp': ({ compId, keyRefs }) =>
    Object.entries({ linear: 'Linear', bezier: 'Bezier', hold: 'Halten' }).map(([interp, detail]) => ({
      params: { compId, keyRefs, in: interp, out: interp },
      detail,
    })),
}
