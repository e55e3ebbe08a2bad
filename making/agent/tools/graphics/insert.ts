/*
 * Puts a saved graphic project into the open timeline as one clip, or names the available graphics
 * when called without a name. A run goes from the project list through the name match to loading
 * the document, then settles start, length and placement, builds the actions and applies them. The
 * refusals here all come before that one apply, so a refused call has not touched the timeline.
 * Shortened length, lost media and hidden clips are told as warnings in the result.
 */
import { generateId, isNumber, messageOf, withIdsFrom } from '@/common/basics'
import { insertGraphicClipActions } from '@/common/editing'
import { asGraphicDocument, findComp, getGraphicExportMeta, graphicDocumentOfState } from '@/common/graphics'
import {
  type EditorState,
  holdsWords,
  isDrawn,
  type ProjectListEntry,
  type TimelineClip,
} from '@/common/project'
import { loadSavedGraphic } from '@/making/world/projects'
import { isGround } from '../../graphics/addShape'
import { areTogether, roomBetween } from '../../shapes/ground'
import type { AgentTool } from '../../types'
import { listed, plain, refuse, withWarnings } from '../input'
import { endsWithFilm, roomInFilm } from '../tail'

async function listGraphicProjects() {
  // Without the desktop API the answer is undefined, which is no failure: the list is then empty,
  // and `run` says that there are no graphics yet.
  const answer = await globalThis.desktopApi?.projectAPI.listAll()
  if (answer?.success === false) refuse(`the graphic projects could not be listed: ${answer.error}`)
  return answer?.projects.filter(({ projectType }) => projectType === 'graphic') ?? []
}

/** By its name, or by a part of it that no other has. Each series may have an "Intro" of its own beside its `film`. */
export function matchGraphicProject<Project extends Pick<ProjectListEntry, 'name' | 'path'>>(
  projects: readonly Project[],
  name: unknown,
  film = '',
) {
  const wanted = plain(name)
  // Cuts the path after its last slash or backslash, so "a/b/intro" gives "a/b/" and two files of
  // one folder compare equal.
  const folderOf = (path: string) => path.replace(/[^\\/]*$/, '')
  const alike = projects.filter((project) => plain(project.name).includes(wanted))
  const called = alike.filter((project) => plain(project.name) === wanted)
  const beside = called.find(({ path }) => folderOf(path) === folderOf(film))
  // A single partial match wins at once. Among several only an exact name counts, the one in the
  // film's folder first: with "Intro" and "Intro 2", asking for "Intro" finds the first, while
  // "Int" is refused with both names.
  const found = alike.length === 1 ? alike[0] : (beside ?? called[0])
  if (found) return found
  const names = listed((alike.length > 0 ? alike : projects).map((project) => project.name))
  return refuse(`no unique graphic named "${name}". Available: ${names}`)
}

/** Models also write percent. */
function shareBox(box: readonly number[]): number[] {
  // One side above 1 makes the whole box percent: [0, 0, 50, 100] becomes [0, 0, 0.5, 1], while
  // [0, 0, 1, 1] stays the full frame.
  const shares = box.some((side) => side > 1) ? box.map((side) => side / 100) : [...box]
  // The zeros only satisfy the comparison below; a box with fewer than four sides still fails the
  // length check.
  const [left = 0, top = 0, right = 0, bottom = 0] = shares
  const isBox = shares.length === 4 && shares.every((side) => side >= 0 && side <= 1)
  return isBox && right > left && bottom > top
    ? shares
    : refuse('box must be [left, top, right, bottom] in fractions of the frame, such as [0, 0, 0.5, 0.5]')
}

/** Told of a graphic with a ground of its own, such as an intro, that hides the film instead of coming before it. */
function coverNotes(state: EditorState, clip: TimelineClip, doc: unknown): string[] {
  const comp = findComp(asGraphicDocument(doc), getGraphicExportMeta(doc)?.compId)
  // Either a background other than transparent or one layer that counts as ground is enough.
  // Without a composition this is undefined, and no note is given.
  const hasGround =
    comp && (comp.background !== 'transparent' || comp.layers.some((layer) => isGround(layer, comp)))
  const hidden = state.tracks
    .filter((track) => isDrawn(track) && !holdsWords(track))
    .flatMap(({ clips }) => clips.filter((one) => areTogether(one, clip)))
  return hasGround && hidden.length > 0
    ? [`it hides ${listed(hidden.map(({ id }) => id))} while it lasts. ${roomBetween(state)}`]
    : []
}

export const insertGraphic: AgentTool = {
  name: 'insert_graphic',
  description:
    'Insert one of the user\'s graphic projects (Grafiken) into the open timeline as ONE graphic clip (the whole graphic: cameras, text, effects), on a free "Grafik" video track above the main video and below the text. By default it fills the frame (fitted, not stretched). Afterwards it is an ordinary clip: move, scale, fade or trim it like any clip. Find it by name; call without a name to list the available graphics.',
  input: {
    name: {
      type: 'string',
      description: 'Name of the graphic project (case-insensitive; a unique partial match is enough).',
    },
    start: {
      type: 'number',
      filmTime: 'put',
      description: 'Seconds on this timeline. Default: the playhead.',
    },
    duration: {
      type: 'number',
      filmTime: 'length',
      description: "Seconds on this timeline. Default: the graphic's own length, at most to the film's end.",
    },
    box: {
      type: 'array',
      items: { type: 'number', isShare: true },
      description:
        '[left, top, right, bottom], fractions 0-1 of the frame: the graphic is fitted into this box. Default: the whole frame.',
    },
    posX: {
      type: 'number',
      description: 'Centre of the graphic in px from the frame centre (+ right). Overrides the box.',
    },
    posY: {
      type: 'number',
      description: 'Centre of the graphic in px from the frame centre (+ down). Overrides the box.',
    },
    scale: {
      type: 'number',
      percentUpTo: 500,
      description: "Percent; 100 = the graphic's own pixel size. Overrides the box.",
    },
  },
  changes: true,
  async run(project, { name, start: wanted, duration, box, ...place }) {
    const ids = generateId('graphic')
    const projects = await listGraphicProjects()
    if (projects.length === 0) refuse('the user has no graphic projects (Grafiken) yet')
    if (!name) return { graphics: projects.map((graphic) => graphic.name) }
    const graphic = matchGraphicProject(projects, name, project.path)
    const saved = await loadSavedGraphic(graphic.path, project).catch((error: unknown) =>
      refuse(`the graphic could not be read: ${messageOf(error)}`),
    )
    // Read after the awaits, so that playhead, free room and actions come from the timeline as it
    // is once the graphic has loaded.
    const state = project.state()
    const start = isNumber(wanted) ? Math.max(0, wanted) : state.playheadPosition
    // Values that are no numbers are dropped here, so they neither override the box nor silence
    // the note about hidden clips.
    const placed = ['posX', 'posY', 'scale'].filter((key) => isNumber(place[key]))
    const lost: string[] = []
    // The callback fills `lost`, which is read only when the warnings are put together at the end.
    const doc = graphicDocumentOfState(saved, (count) =>
      lost.push(`${count} films or photos of it are missing`),
    )
    const length = getGraphicExportMeta(doc)?.durationSec ?? 0
    const room = roomInFilm(state, { type: 'graphic', start })
    const isGiven = isNumber(duration) && duration > 0
    // Only a length nobody gave is cut to the film: a graphic of 8 s with 5 s of room lasts 5 s
    // and brings a warning. With 10 s of room the duration stays undefined and is left to the
    // insertion. A given 0 or negative duration counts as not given.
    const endsEarly = !isGiven && room < length
    const insertion = {
      doc,
      name: graphic.name,
      start,
      projectId: graphic.id,
      projectPath: graphic.path,
      duration: isGiven ? duration : endsEarly ? room : undefined,
      box: box ? shareBox(box) : null,
      props: Object.fromEntries(placed.map((key) => [key, place[key]])),
    }
    const { actions, clip } = withIdsFrom(ids, () => insertGraphicClipActions(state, insertion)).value
    if (!clip) return refuse(`the graphic "${graphic.name}" has no composition to insert`)
    project.apply(actions)
    const { posX, posY, scale } = clip.props ?? {}
    // Start, duration and props are those of the built clip, not of the request, so the model sees
    // what it really got. Hidden clips are told only when neither box nor placement was given.
    return {
      graphic: graphic.name,
      start: clip.start,
      duration: clip.duration,
      clipId: clip.id,
      clipIds: [clip.id],
      props: { posX, posY, scale },
      ...withWarnings([
        ...lost,
        ...(endsEarly ? [endsWithFilm(room, length, 'duration')] : []),
        ...(box || placed.length > 0 ? [] : coverNotes(state, clip, doc)),
      ]),
    }
  },
}
