import type { ActionType, EditOptions, EditorAction } from '@/common/editing'
import type { CommandId } from '@/common/menu'
import type { EditorState, TimelineClip } from '@/common/project'

export interface CommandClock {
  readonly playing: boolean
  getTime(): number
  play(duration?: number): void
  pause(): void
  seek(time: number): void
  stepForward(): void
  stepBackward(): void
  shuttleForward(): void
  shuttleReverse(): void
  setPlayRangeEnd(time: number, restsAt?: number): void
}

/** What of the window a command may need; each caller offers what it has. */
interface CommandUi {
  undo?(): void
  /** Remembers the work as it is now; answers what goes back to it. */
  historyMark?(): () => void
  redo?(): void
  zoom?: {
    zoomIn(factor: number): void
    zoomOut(factor: number): void
    zoomToFit(duration: number, width: number): void
    bringIntoView?(time: number): void
  }
  projectDuration?: number
  /** False when the project was not saved. */
  saveProject?(createHistory: boolean): Promise<boolean> | boolean
  saveProjectAs?(): void
  openExport?(): void
  openSpeed?(clip: TimelineClip): void
  openAudioGain?(): void
  openShortcuts?(): void
  openFindReplace?(): void
  resetLayout?(): void
  toastError?(text: string): void
  toastInfo?(text: string): void
}

export interface CommandContext {
  getState(): EditorState
  dispatch(action: EditorAction): void
  /** Several changes as one step. */
  apply(actions: readonly EditorAction[], options?: EditOptions): void
  playhead?: CommandClock | null
  ui?: CommandUi
}

export interface CommandArgs {
  /** Timeline seconds. */
  time?: number
  /** Seconds in the medium of the source monitor. */
  sourceTime?: number
  /** The stop key is held: shuttling steps single frames. */
  kHeld?: boolean
}

export type Plan = EditorAction | (EditorAction | null | undefined | false)[] | null | undefined

export interface CommandDefinition {
  /** Group, point, name: "timeline.split". */
  id: CommandId
  label: string
  category: string
  /** As shipped; people can change it. */
  keys?: string
  /** Second keys, which give way to the user's own. */
  furtherKeys?: readonly string[]
  /** 'source' keys count only while the source monitor has the focus. */
  scope?: 'global' | 'source'
  /** The assistant may list and plan this command. */
  agentSafe?: boolean
  /** Its name in the history, where its last action alone doesn't say it. */
  step?: string
  /** The actions that its plan can produce. */
  emits?: ActionType[]
  /** Listed, but not built yet. */
  placeholder?: boolean
  /** Available only where the window offers this. */
  needs?: keyof CommandUi
  enabled?(state: EditorState): unknown
  /** Told to people where the command finds nothing to do: what it takes. Null where they see it. */
  takes?(state: EditorState, args: CommandArgs): string | null
  /** Told to people beside what it has done: what it left out, and why. */
  leaves?(state: EditorState, args: CommandArgs): string | null | undefined | false
  /** Pure: gives the actions that carry the command out. */
  plan?(state: EditorState, args: CommandArgs): Plan
  run?(context: CommandContext, args: CommandArgs): void
}
