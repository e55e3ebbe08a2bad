/*
 * Agent tools that rename a project, register media, add tracks, move the playhead and size the
 * picture. Each run checks its input first and calls refuse when it cannot go on, so nothing has
 * been applied by then. What passes becomes editor actions handed to project.apply in a single
 * batch, and the returned object tells the agent what came of it, with a note where the result
 * needs explaining. State is read through project.state(), so a read after apply sees the change.
 * The playhead tool alone does not declare that it changes the project.
 */
import { clamp, isNumber, thousandths, toEven } from '@/common/basics'
import { type EditorAction, editorReducer } from '@/common/editing'
import { findComp, LARGEST_SIDE } from '@/common/graphics'
import { filePathOf, toLocalMediaUrl } from '@/common/media'
import { aspectRatioOf, emptyTrack, holdsSounds, listedMedia, mediaItemOfAsset } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { world } from '@/making/world'
import type { AgentTool } from '../../types'
import { graphicContext } from '../graphics/context'
import { refuse } from '../input'
import { withoutBars } from './bars'
import { topTrackCount } from './trackTypes'

const setProjectName: AgentTool = {
  name: 'set_project_name',
  description: 'Rename the open project. It makes no new project.',
  input: { name: { type: 'string' } },
  required: ['name'],
  changes: true,
  run(project, { name }) {
    // A name of blanks alone is refused; any other is stored as given, with the spaces around it.
    if (!name.trim()) refuse('name must be a non-empty string')
    project.apply([{ type: 'SET_PROJECT_NAME', payload: name }])
    return { name }
  },
}

const MEDIA_TYPES = ['video', 'audio', 'image'] as const

const importMedia: AgentTool = {
  name: 'import_media',
  description:
    'Add a file that the user has named to the media of the project. It is not on the timeline yet: add_clip with its id puts it there.',
  input: {
    id: { type: 'string' },
    name: { type: 'string' },
    url: { type: 'string' },
    type: { type: 'string', enum: MEDIA_TYPES },
    duration: { type: 'number', description: 'Seconds.' },
  },
  required: ['id', 'name', 'url', 'type'],
  changes: true,
  // The order matters: the medium is read and checked against the project before gatherMedium
  // copies anything, so a refused import leaves no copy behind.
  async run(project, { id, name, url: given, type, duration }) {
    if (!id || !name || !given) refuse('id, name, url, type are all required')
    const url = toLocalMediaUrl(given)!
    const facts = await world.media.read(url, type)
    const file = filePathOf(url)
    // A url that filePathOf hands back unchanged, or a project set not to copy, leaves the medium
    // where it is. api is then undefined, so each optional call below yields undefined and the
    // plain item is added.
    const staysOutside = file === url || project.state().ingestSettings?.copyToProject === false
    const api = staysOutside ? undefined : globalThis.desktopApi
    const same = (await api?.assetAPI.ofFile(project.path, file))?.uuids ?? []
    // What was planned is there when the plan is carried out.
    const there = await api?.assetAPI.resolve(project.path, id)
    const { media } = project.state()
    // An id that the asset store resolves is taken only if it belongs to another file. The same
    // file under the same id passes, and its stored copy is used below instead of gathering it
    // again.
    if (media.some((item) => item.id === id) || (there?.success && !same.includes(id)))
      refuse(`media id ${id} already exists`)
    // The user may bring it in meanwhile.
    const known = listedMedia(media).find((item) => item.url === url || same.includes(item.id))
    if (known) refuse(`${given} is among the media already: use its id ${known.id}`)
    // refuse has to throw here, since its result would otherwise be destructured. What remains in
    // read includes the measured duration.
    const { width, height, ...read } =
      facts ??
      refuse(
        `media ${given} not found — never make a file up: ask the user to bring it in by the media panel, where music and pictures can be looked for, too`,
      )
    // A width of 0 makes this false, and spreading false adds no fields, so a sound gets neither
    // width nor height.
    const size = width > 0 && { width, height }
    // The measured duration wins; the one given counts only where that is missing or 0.
    const item = { id, name, url, type, duration: read.duration || duration, ...size }
    // A card is filled again some day.
    const copy = there?.success ? there : await api?.projectAPI.gatherMedium(project.path, id, file)
    const payload = copy?.success ? mediaItemOfAsset(id, copy.metadata, project.path, item) : item
    project.apply([{ type: 'ADD_MEDIA', payload }])
    // The note needs success to be exactly false: where no copy was tried, copy is undefined and
    // nothing is reported.
    return {
      id,
      ...(copy?.success === false && { note: `it stays where it is, as no copy was made: ${copy.error}` }),
    }
  },
}

const TRACK_TYPES = ['video', 'audio', 'text']
const SWITCH = { type: 'boolean' } as const

const addTrack: AgentTool = {
  name: 'add_track',
  description:
    'Add an empty track. position 0 is the top, which is drawn over the others; without it, pictures go below titles and captions. Text clips need a track of type text.',
  input: {
    track: {
      type: 'object',
      description: '{id, name, type: "video" | "audio" | "text"}',
      properties: {
        type: { type: 'string', enum: TRACK_TYPES },
        locked: SWITCH,
        muted: SWITCH,
        hidden: SWITCH,
      },
      isOpen: true,
    },
    position: { type: 'number' },
  },
  required: ['track'],
  changes: true,
  run(project, { track: given, position: wanted }) {
    // The name falls back to the id. Clips are dropped, so that the track starts empty, and a
    // position inside the track object is taken out to serve as a fallback.
    const { position: own, clips: _, ...track } = { name: given.id, ...given }
    const state = project.state()
    if (!track.id || !track.name || !track.type) refuse('track.id, track.name, track.type are required')
    if (state.tracks.some(({ id }) => id === track.id)) refuse(`track id ${track.id} already exists`)
    // The separate argument goes before the track's own position. Testing for a number rather than
    // truth keeps 0, the top, as a valid wish.
    const asked = [wanted, own].find(isNumber)
    const whole = { ...emptyTrack(track), ...track }
    // Sounds lie below all pictures.
    const pictures = state.tracks.filter((one) => !holdsSounds(one)).length
    // With three picture tracks and two sound tracks, a sound track asked for at 0 is clamped to
    // 3..5 and lands at 3. Without a wish no position is sent, and the reducer places the track.
    const top = holdsSounds(whole) ? pictures : topTrackCount(state)
    const position = asked === undefined ? {} : { position: clamp(asked, top, state.tracks.length) }
    project.apply([{ type: 'ADD_TRACK', payload: { track: whole, ...position } }])
    return { trackId: track.id, ...position }
  },
}

export const setPlayhead: AgentTool = {
  name: 'set_playhead',
  description: 'Move the playhead to a time on the timeline (seconds), so that the user sees that picture.',
  input: { time: { type: 'number' } },
  required: ['time'],
  run(project, { time }) {
    if (time < 0) refuse('time must be a non-negative number')
    const end = timelineEnd(project.state().tracks)
    // An empty timeline ends at 0 and sets no limit; otherwise the end itself is still allowed.
    if (end > 0 && time > end) refuse(`nothing is seen there: the film ends at ${thousandths(end)}s`)
    project.apply([
      { type: 'SET_PLAYHEAD_POSITION', payload: time },
      { type: 'REQUEST_SEEK', payload: { time } },
    ])
    return { time }
  },
}

const setCanvas: AgentTool = {
  name: 'set_canvas',
  description: 'Set the size of the picture in pixels, such as 1080 × 1920 for an upright video.',
  input: {
    width: { type: 'number' },
    height: { type: 'number' },
    fill: {
      type: 'boolean',
      description:
        'Videos and pictures of another shape fill the frame, cut at their edges, in place of black bars.',
    },
  },
  required: ['width', 'height'],
  changes: true,
  run(project, { width: askedWidth, height: askedHeight, fill }) {
    if (askedWidth < 16) refuse('width must be a number >= 16')
    if (askedHeight < 16) refuse('height must be a number >= 16')
    if (Math.max(askedWidth, askedHeight) > LARGEST_SIDE) refuse(`width and height end at ${LARGEST_SIDE}`)
    // With a graphic open, its composition is resized by a command and the film's canvas stays as
    // it is; places and bare are then empty.
    const graphic = graphicContext(project)
    const state = project.state()
    const comp = graphic && findComp(graphic.doc, graphic.compId)
    const before = comp ?? state.canvasSettings
    const [width, height] = [toEven(askedWidth), toEven(askedHeight)]
    const aspectRatio = aspectRatioOf({ width, height })
    const params = { compId: graphic?.compId, width, height }
    const sized: EditorAction = { type: 'SET_CANVAS_SETTINGS', payload: { width, height } }
    const places = graphic ? [] : world.editor.placesInFormat(state, { width, height })
    // The new size and places are tried on a reduced copy of the state, as bars can only be found
    // at the new size. The project is untouched until apply, and bare also serves the note when
    // fill is not set.
    const bare = graphic ? [] : withoutBars([sized, ...places].reduce(editorReducer, state))
    const isSame = fill && bare.length > 0 && before?.width === width && before.height === height
    project.apply(
      graphic
        ? [{ type: 'GFX_COMMAND', payload: { id: 'comp.settings', params } }]
        : [
            // Asked a second time, only to fill it, it has the size already.
            ...(isSame ? [] : [sized]),
            ...places,
            ...(fill ? bare : []),
          ],
    )
    const isRounded = width !== askedWidth || height !== askedHeight
    // Conditions that fail leave false, 0 or undefined, which the filter removes. The check for
    // locked bars reads the state after apply, so it finds just what filling could not reach,
    // while comp and before still hold the old size. Bars are mentioned only when the aspect ratio
    // changed, so scaling within the same shape stays quiet.
    const notes = [
      isRounded &&
        `Dimensions rounded to even (${askedWidth}x${askedHeight} → ${width}x${height}); odd frame sizes cannot be encoded.`,
      comp?.layers.length &&
        (comp.width !== width || comp.height !== height) &&
        'The layers keep their places in pixels: call list_graphic and move those that now stand outside or off the middle.',
      fill &&
        withoutBars(project.state(), true).length > 0 &&
        'What is locked keeps its black bars: unlock it first where it shall fill the frame, too.',
      !fill &&
        bare.length > 0 &&
        aspectRatio !== (before && aspectRatioOf(before)) &&
        `${bare.length} of the film's pictures now leave black bars: call set_canvas again with fill true, or to show all of them set their blurredBackground to true, unless the user wants the bars.`,
    ].filter(Boolean)
    return {
      width,
      height,
      aspectRatio,
      previous: { width: before?.width ?? null, height: before?.height ?? null },
      ...(notes.length > 0 && { note: notes.join(' ') }),
    }
  },
}

export const projectTools = [setProjectName, importMedia, addTrack, setPlayhead, setCanvas]
