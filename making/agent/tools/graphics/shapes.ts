/*
 * Adds, changes, animates and deletes shapes, which are layers in a graphic and clips in a film.
 * Each tool first asks whether a graphic is open and, if so, works through a runner inside
 * `editGraphic`. Otherwise it makes editor actions for the clips and applies them to the project.
 * `inGraphic` makes that choice for existing shapes: its null sends the caller on to the film's
 * way, so it has to be tried first.
 */
import type { EditorAction, OpenProject } from '@/common/editing'
import { canvasOf } from '@/common/project'
import { addShapeLayers } from '../../graphics/addShape'
import { updateGraphicLayer } from '../../graphics/changeLayer'
import { moveLayer } from '../../graphics/moves'
import type { GraphicEditRunner } from '../../graphics/runner'
import { buildAddShapeActions, type ShapeActions } from '../../shapes/build'
import { buildAnimateShapeActions, buildUpdateShapeActions } from '../../shapes/change'
import type { AgentTool } from '../../types'
import { refuse, withWarnings } from '../input'
import { filmLength } from '../tail'
import { editGraphic, graphicContext, requireLayer, shapeClip } from './context'
import {
  box,
  CANVAS_COORDS_NOTE,
  fill,
  gradient,
  moves,
  opacity,
  rotation,
  roundness,
  shape,
  string,
  stroke,
} from './schema'

/** In a film shapes are clips; what was refused is told beside what was done. */
export function editClips(project: OpenProject, { actions, errors }: ShapeActions, fields: object) {
  // `refuse` throws, so an empty list never reaches `apply`, and the reasons gathered in `errors`
  // become the message. Once there is at least one action, the same errors no longer stop the call
  // and go out as warnings instead.
  if (actions.length === 0) refuse(errors.join(' ') || 'no shapes given')
  project.apply(actions)
  return { ...fields, ...withWarnings(errors) }
}

/**
 * New shapes have no id to look up, so this tool asks for the open graphic itself and does not go
 * through `inGraphic`.
 */
const addShapes: AgentTool = {
  name: 'add_shapes',
  description: `Draw one or more shapes, each on its own layer, optionally animated. ${CANVAS_COORDS_NOTE} Later shapes are drawn above earlier ones; in a film, text clips always stay above the shapes.`,
  input: { shapes: { type: 'array', items: shape } },
  required: ['shapes'],
  changes: true,
  // The default covers a call without `shapes`: it goes on as an empty list and can be answered
  // with a refusal instead of failing on undefined.
  run(project, { shapes = [] }) {
    const graphic = graphicContext(project)
    if (graphic)
      return editGraphic(project, graphic, (runner) => {
        const ids = addShapeLayers(runner, shapes)
        // Without any new layer there is nothing to report as done, so the runner's warnings
        // become the reason for the refusal. If it has none, the joined text is empty and `||`
        // picks the general sentence.
        if (ids.length === 0) refuse(runner.warnings.join(' ') || 'no shapes given')
        return { ids }
      })
    const state = project.state()
    // `||` also replaces 0: a frame rate of 0 becomes 30, and a film length of 0 becomes
    // undefined, so the builder is never given a length of 0.
    const made = buildAddShapeActions(shapes, {
      canvas: canvasOf(state),
      fps: state.fps || 30,
      docDuration: filmLength(state) || undefined,
      tracks: state.tracks,
      media: state.media,
    })
    return editClips(project, made, { ids: made.clipIds })
  },
}

/** Changes a layer where a graphic is open; a film has clips in their place. */
function inGraphic(project: OpenProject, id: string, change: (runner: GraphicEditRunner, t: number) => void) {
  const graphic = graphicContext(project, id)
  // Null means that no graphic is open for this id. The callers test the result for truth, so a
  // finished edit must return something truthy, here the object with the id.
  if (!graphic) return null
  requireLayer(project, graphic, id)
  return editGraphic(project, graphic, (runner) => {
    change(runner, graphic.t)
    return { id }
  })
}

function surroundings(project: OpenProject) {
  const state = project.state()
  return { canvas: canvasOf(state), fps: state.fps || 30 }
}

const updateShape: AgentTool = {
  name: 'update_shape',
  description: `Change an existing shape: position/size (x, y, w, h), fill, stroke, opacity, rotation. Only the fields given change; a new size keeps the centre unless x/y are given. Colours cannot be animated — set them here. What is already animated keeps its moves, around the new value. ${CANVAS_COORDS_NOTE}`,
  input: {
    id: { type: 'string', description: 'Shape (layer) id from list_graphic.' },
    ...box,
    fill,
    gradient,
    stroke,
    opacity,
    rotation,
    roundness,
    points: { type: 'number', description: 'Corners of a star or polygon (films).' },
    innerRatio: { type: 'number', isShare: true, description: 'Stars (films).' },
    name: string,
  },
  required: ['id'],
  changes: true,
  // `id` is taken out, so `patch` holds just the fields to change. Both ways get the same patch,
  // which means that a field added to `input` reaches the layer code and the clip code alike.
  run(project, { id, ...patch }) {
    const changed = inGraphic(project, id, (runner, t) => updateGraphicLayer(runner, id, patch, t))
    if (changed) return changed
    const { clip } = shapeClip(project, id)
    return editClips(project, buildUpdateShapeActions(clip, patch, surroundings(project)), { id })
  },
}

const animateShape: AgentTool = {
  name: 'animate_shape',
  description:
    'Add keyframe animations to an existing shape. Existing keyframes of other properties and times are kept. The same move at another time, or from another side, takes the place of the old one; a move ends by one of its property and times with from and to alike.',
  input: { id: string, animations: moves },
  required: ['id', 'animations'],
  changes: true,
  run(project, { id, animations }) {
    // The time `t` that `inGraphic` hands over is not used here, unlike in `update_shape` and
    // `delete_shape`; the moves bring their own times.
    const moved = inGraphic(project, id, (runner) => moveLayer(runner, id, { animations }, 'shape'))
    if (moved) return moved
    const { clip } = shapeClip(project, id)
    return editClips(project, buildAnimateShapeActions(clip, animations, surroundings(project)), { id })
  },
}

const deleteShape: AgentTool = {
  name: 'delete_shape',
  description: 'Delete a shape (and its now-empty layer).',
  input: { id: string },
  required: ['id'],
  changes: true,
  run(project, { id }) {
    const deleted = inGraphic(project, id, (runner, t) => runner.run('layer.delete', { layerIds: [id] }, t))
    if (deleted) return deleted
    const { clip, track } = shapeClip(project, id)
    // `shapeClip` can also return a clip of another type, so the type is tested here. This and the
    // lock test come before any action is applied, so a refused call leaves the project as it was.
    // A lock on either the clip or its track is enough to refuse.
    if (clip.type !== 'shape') refuse(`clip ${id} is a ${clip.type} clip, no shape — use delete_clip`)
    if (clip.locked || track.locked) refuse(`shape ${id} is locked`)
    // The clip goes first, then its track, both in one `apply`. The number of clips is read before
    // the deletion, so 1 means that this shape is the last one there and the track would be left
    // empty; with 2 the track stays.
    const actions: EditorAction[] = [{ type: 'DELETE_CLIP', payload: { clipId: id, forceRipple: false } }]
    // The main track belongs to the film, also when it is empty.
    if (track.clips.length === 1 && !track.isMainTrack && track.id !== 't1')
      actions.push({ type: 'DELETE_TRACK', payload: { trackId: track.id } })
    project.apply(actions)
    return { id }
  },
}

export const shapeTools = [addShapes, updateShape, animateShape, deleteShape]
