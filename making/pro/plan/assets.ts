import type { EditorAction } from '@/common/editing'
import type { PlanGraphic } from '@/common/plan'
import type { EditorState, MediaItem } from '@/common/project'
import type { MusicDeps } from '@/making/music'
import type { OutsideSlot, StickerSlot } from './ready'

export interface AssetSearch {
  projectPath: string
  /** What the project has already. */
  existing: readonly MediaItem[]
  onStatus?: (text: string) => void
  signal?: AbortSignal
}

/** Media that now lie in the project, each under the name that the plan calls it by. */
export interface FoundMedia<Slot> {
  /** Add them to the project's media. */
  actions: EditorAction[]
  found: (Slot & { source?: string; title?: string })[]
  missed: (Slot & { error: string })[]
  /** For the user. */
  log: string[]
}

export interface Gaps {
  clips: readonly OutsideSlot[]
  missed: readonly OutsideSlot[]
  media: readonly MediaItem[]
}

export interface GapsInTalk extends Omit<Gaps, 'missed'> {
  left: readonly OutsideSlot[]
  /** The talk, and a moment of it. */
  file: string
  atS: number
  projectPath: string
}

export interface Covered {
  actions: EditorAction[]
  covered: { name: string; from: string }[]
  /** What is still missing. */
  left: OutsideSlot[]
}

export interface DrawnGraphics {
  /** Lays them on the film as it is by then, when its plan has them, in the places that they had before its new cut. */
  actionsFor(state: EditorState, before: EditorState, placed: readonly PlanGraphic[]): EditorAction[]
  missed: { name: string; error: string; raw: string }[]
  report: string[]
}

/** Finds, draws and plays what a plan only names. Of what is absent, the report says that it is missing. */
export interface PlanAssets {
  resolveOutsideClips?(
    search: AssetSearch & { clips: readonly OutsideSlot[]; portrait: boolean },
  ): Promise<FoundMedia<OutsideSlot>>
  /** What was found is in the film now. */
  noteLaid?(projectPath: string): void
  /** Covers gaps with the pictures beside them. */
  standIns?(gaps: Gaps): Covered
  /** Covers those beside a talk with a blurred picture of it. */
  fillWithTalk?(gaps: GapsInTalk): Promise<Covered>
  resolveStickers?(
    search: AssetSearch & { stickers: readonly StickerSlot[] },
  ): Promise<FoundMedia<StickerSlot>>
  drawGraphics?(
    wish: AssetSearch & {
      graphics: readonly PlanGraphic[]
      slots: readonly OutsideSlot[]
      state: EditorState
    },
  ): Promise<DrawnGraphics>
  music?: MusicDeps
}
