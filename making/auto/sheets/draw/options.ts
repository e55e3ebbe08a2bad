import type { ImageEngine } from '@/common/generation'
import type { Picture, PictureOrder } from '../../deps'
import type { PictureFault } from '../judge'
import type { PackKey } from '../views'

/** Somebody's, something's or a place's pictures by their view. */
export type ReferencePack = Partial<Record<PackKey, Picture>>
type ById<Value> = Readonly<Record<string, Value | undefined>>

export interface StyleFrame extends Picture {
  role: string
}

/** What both ways of drawing sheets go by. */
export interface DrawOptions {
  engine: ImageEngine
  ratioId: string
  signal: AbortSignal
  drawPicture(order: PictureOrder): Promise<Picture | null>
  styleLora?: boolean
  throwIfCancelled(): void
  onProgress(done: number, total: number): void
  /** `failed`: that view has no picture now. */
  onWarning(message: string, about: { entity: string; view: PackKey; failed?: boolean }): void
  /** Null for a good picture. */
  rejectStill?(picture: Picture, about: { entity: string; view: PackKey }): Promise<PictureFault | null>
  /** What is there already isn't drawn again. */
  packOf(entityId: string): Promise<ReferencePack>
  /** Keeps each picture as soon as it is there: a run that was killed goes on behind it. */
  keep(entityId: string, views: ReferencePack): Promise<void>
  /** Of a reference film: places and things, people, and more of these people. */
  looks?: ById<readonly Picture[]>
  faces?: ById<Picture>
  faceViews?: ById<readonly Picture[]>
  /** What the user wrote on a sheet. */
  notes?: ById<string>
}

export const userNote = (note?: string): string =>
  note ? `USER NOTE — the user flagged this sheet; fix exactly this: ${note}` : ''
export const fixLine = (fix?: string): string =>
  fix ? `FIX (the previous attempt got this wrong): ${fix}` : ''
