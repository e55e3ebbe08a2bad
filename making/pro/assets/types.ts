import type { FaceInput, PickedMedia, PictureLook, SlotPick, SubjectChoice } from '@/making/research'
import type { StockClients, StockItem } from '@/making/stock'
import type { OutsideSlot as Slot } from '../plan/ready'

export type { Slot }

/** A picture or clip in the project's folder. */
export interface OutsideMedia extends Partial<Omit<PickedMedia, 'id' | 'type'>> {
  id: string
  type: 'image' | 'video'
  /** All of it is seen, over a blurred copy. */
  fit?: 'contain'
  /** What was cut out of it, and its size before. */
  window?: { x: number; y: number; w: number; h: number; of: [width: number, height: number] }
}

/** The faces of a picture or of a clip's shown stretch, as shares of its frame. */
export interface FaceFrame {
  w: number
  h: number
  faces: FaceInput[]
}

export interface CropOptions {
  aspect: number
  seconds?: number
  projectPath: string
  marks: PickedMedia['marks']
  zoomPct: number
  subject?: SubjectChoice | null
  keep?: PickedMedia['keepBox']
  frameSize?: { width: number; height: number } | null
  fill?: boolean
}

export interface StockDeps extends StockClients {
  /** The photo that fits an insert best comes first. */
  rankStock(slot: Slot, items: readonly StockItem[]): Promise<StockItem[]>
}

type FromSlot = (slot: Slot, projectPath: string) => Promise<OutsideMedia | null>

/** All that finding the media of a plan does outside. */
export interface OutsideDeps extends StockDeps {
  /** Searches the web for all slots at once; an answer for each, in their order. */
  webSearch(
    slots: readonly Slot[],
    projectPath: string,
    onStatus?: (text: string) => void,
  ): Promise<SlotPick[]>
  closeLook(media: OutsideMedia): Promise<PictureLook | null>
  aiImage: FromSlot
  aiVideo: FromSlot
  webImage: FromSlot
  /** The picture without its background. */
  cutOut(media: OutsideMedia, projectPath: string): Promise<OutsideMedia>
  faceBoxes(items: readonly { media: OutsideMedia; seconds?: number }[]): Promise<(FaceFrame | null)[]>
  /** Cuts a picture or clip to the shape of its box; null when there is nothing to cut. */
  cropToBox(media: OutsideMedia, options: CropOptions): Promise<OutsideMedia | null>
  /** A blurred picture of the talk. */
  talkStill(moment: {
    file: string
    atS: number
    aspect?: number
    projectPath: string
  }): Promise<OutsideMedia | null>
  /** A file that something better has taken the place of. */
  removeAsset(projectPath: string, id: string): Promise<void>
  saveDecisions(projectPath: string, decisions: readonly object[]): Promise<void>
  signal?: AbortSignal
}
