import { takesEffects } from '@/common/editing/effects'
import type { CommandId } from '@/common/menu'
import { clipIs, clipTypesThatAre, showsMedium, type TimelineClip, type ToolMode } from '@/common/project'
import { type ToolHand, takeUp, trackWith, withClipInSight } from '@/ui/editor/commands'

type NameOf<Id> = Id extends `viewer.${infer Name}` ? Name : never

interface ViewerTool {
  id: NameOf<CommandId>
  label: string
  icon: string
  takes(clip: TimelineClip): boolean
  start(editor: ToolHand, clip: TimelineClip): void
}

/** What can be pinned to something that moves. */
export const FOLLOWERS = clipTypesThatAre('follower')
const follows = (clip: TimelineClip) => clipIs(clip, 'follower')
export const runsAlongPath = ({ props }: TimelineClip) => Boolean(props?.textPath?.pathData)

type Start = ViewerTool['start']
const isFilm = ({ type }: TimelineClip) => type === 'video'

const tool = (
  id: ViewerTool['id'],
  label: string,
  icon: string,
  takes: ViewerTool['takes'],
  start: Start,
): ViewerTool => ({ id, label, icon, takes, start })

/** One that is taken into the hand for the clip. */
const inHand = (id: ViewerTool['id'] & ToolMode, label: string, icon: string, takes: ViewerTool['takes']) =>
  tool(id, label, icon, takes, (editor, clip) => takeUp(editor, clip, id))

/** For tools that have a switch of their own. */
const switchOn =
  (type: 'SET_PLANAR_TRACKING_ACTIVE' | 'SET_MOTION_SKETCH_MODE' | 'SET_TEXT_PATH_EDITING'): Start =>
  (editor, clip) =>
    withClipInSight(editor, clip, { type, payload: true })

/** What is done to a clip on the picture itself; each is an entry of the clip's menu and a command. */
export const VIEWER_TOOLS: readonly ViewerTool[] = [
  tool('follow', 'Bewegung im Film folgen…', 'my_location', follows, trackWith),
  tool(
    'pin',
    'Auf eine Fläche im Film heften…',
    'view_in_ar',
    follows,
    switchOn('SET_PLANAR_TRACKING_ACTIVE'),
  ),
  tool('sketch', 'Bewegung zeichnen…', 'gesture', takesEffects, switchOn('SET_MOTION_SKETCH_MODE')),
  tool('textPath', 'Pfad des Textes verformen', 'polyline', runsAlongPath, switchOn('SET_TEXT_PATH_EDITING')),
  inHand('puppet', 'Mit Nadeln verformen', 'push_pin', showsMedium),
  inHand('liquify', 'Mit dem Pinsel verformen', 'swipe', takesEffects),
  inHand('paint', 'Auf das Bild malen', 'brush', showsMedium),
  inHand('fill', 'Etwas aus dem Bild entfernen…', 'ink_eraser', (clip) => isFilm(clip) && !clip.isReversed),
  inHand('roto', 'Mit dem Pinsel ausschneiden', 'gesture_select', isFilm),
  inHand('writeOn', 'Strich, der sich schreibt', 'draw', takesEffects),
]
