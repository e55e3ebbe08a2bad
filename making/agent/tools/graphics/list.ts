/*
 * Answers what is in the open graphic or film, kept to a size a model can read. In a graphic it
 * describes the open composition, and with a query the other compositions too; in a film it
 * describes the shapes and, if they fit, the other clips. Both ways pass through `readable`, which
 * filters by the query and shortens the list when it is still too long.
 */
import type { EditorState } from '@/common/project'
import { describeGraphicComp, describeTimelineShapes } from '../../graphics/list'
import type { AgentTool } from '../../types'
import { finder } from '../input'
import { STATE_CHARACTERS, size, thatFit } from '../state/fit'
import { graphicContext } from './context'
import { CANVAS_COORDS_NOTE } from './schema'

interface Listed {
  id: string
  name?: string | null
  /** The file that a layer shows. */
  picture?: string
  /**
   * Set on layers found in another composition than the open one; the query is matched against it
   * too, so a composition's id finds its layers.
   */
  compId?: string
  start?: number
  duration?: number
}

/** As many in full as a model can take, chosen ones first, then those that are seen now; of all others what to ask for. */
function inShort<Item extends Listed>(items: readonly Item[], time: number, chosen: readonly string[]) {
  // The end is exclusive: with start 2 and duration 3 an item is seen at 2 and at 4.9, but not at
  // 5. Without a duration it is never seen.
  const isSeen = ({ start = 0, duration = 0 }: Listed) => start <= time && time < start + duration
  const rank = (item: Item) => (chosen.includes(item.id) ? 0 : isSeen(item) ? 1 : 2)
  const brief = ({ id, name, picture, start, duration }: Item) => ({ id, name, picture, start, duration })
  // The sort is stable, so items of equal rank keep their order.
  const inOrder = items.toSorted((a, b) => rank(a) - rank(b))
  // Room for the brief form of every item is set aside first: were the limit 10000 and the briefs
  // 3000, full items could share 7000.
  const full = thatFit(inOrder, (item) => item, STATE_CHARACTERS - size(items.map(brief)))
  // Goes over the original list, not the sorted one, so the answer keeps the order of the layers.
  // `full` is asked by identity, which is why the items must not be copied on the way.
  return { items: items.map((item) => (full.has(item) ? item : brief(item))), count: full.size }
}

interface Wanted {
  query: unknown
  time: number
  chosen: readonly string[]
}

/** The list of a composition or film, short enough to be read. */
function readable<Field extends string, Item extends Listed>(
  whole: Record<Field, Item[]>,
  field: Field,
  { query, time, chosen }: Wanted,
) {
  const holds = finder(query)
  const found = whole[field].filter(({ id, name, picture, compId }) => holds(id, name, picture, compId))
  // Only the list itself is measured here, not the other fields of `whole`. If it fits, it goes
  // out in full and without a note.
  if (size(found) <= STATE_CHARACTERS) return { ...whole, [field]: found }
  const { items, count } = inShort(found, time, chosen)
  const note = `In full: ${count} of ${found.length} ${field}, first those that are selected or seen at the playhead. For all details of others call list_graphic with query (words of a name, or an id).`
  return { ...whole, [field]: items, note }
}

/** All shapes of a film, and its other clips where a model can take them, too. */
function filmShapes(state: EditorState, wanted: Wanted) {
  const { otherClips, ...film } = describeTimelineShapes(state)
  const shapes = readable(film, 'shapes', wanted)
  if (otherClips.length === 0) return shapes
  const whole = { ...shapes, otherClips }
  // Measured with the shapes included, which come first: if both are too long together, the other
  // clips shrink to their number.
  if (size(whole) <= STATE_CHARACTERS) return whole
  return { ...shapes, others: `${otherClips.length} clips that are no shapes: list_state describes them` }
}

export const listGraphic: AgentTool = {
  name: 'list_graphic',
  description: `List the shapes (layers) of the open graphic with their id, box, colours and animated properties, plus the canvas size and length. ${CANVAS_COORDS_NOTE} A composition shape layer also lists its contents tree (contents): every item's id, kind (group, rect, ellipse, star, polygon, path, fill, stroke, gfill, gstroke, trim, repeater, offset, pucker, roundCorners, zigzag, twist, wiggle, merge), name, path and key params; gfx_run_command prop.set takes "<path>/<param>" (e.g. "<fill path>/color") and shape.item.add / shape.item.* edit the tree. Each composition layer has time: stretch (%, negative = reversed), motionBlur switch, rovingKeys (when any), and on a precomp collapse and timeRemap {enabled, keys}; the comp has motionBlur {enabled, shutterAngle, shutterPhase, samples}. Call it before changing existing shapes: the other tools take these ids.`,
  input: { query: { type: 'string', description: 'Words of a name, or an id, also of a composition.' } },
  run(project, { query }) {
    const graphic = graphicContext(project)
    const { playheadPosition: time = 0, selectedClipIds: chosen, media } = project.state()
    const wanted = { query, time, chosen }
    if (!graphic) return filmShapes(project.state(), wanted)
    const { doc, compId, t } = graphic
    const open = describeGraphicComp(doc, compId, t, media)
    // Without a query this is empty, so a plain call lists the open composition alone. With one,
    // layers of the others are gathered and `readable` drops those that do not match.
    const others = doc.items.filter(({ id }) => query && id !== compId)
    const within = others.flatMap(({ id }) =>
      describeGraphicComp(doc, id, t, media).layers.map((layer) => ({ ...layer, compId: id })),
    )
    // Canvas size, length and the like stay those of the open composition, even when layers of
    // others are listed.
    return readable({ ...open, layers: [...open.layers, ...within] }, 'layers', wanted)
  },
}
