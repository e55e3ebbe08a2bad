import type { ImageEngine } from '@/common/generation'
import type { Picture } from '@/common/media'
import type { PictureFault } from '../judge'
import type { Painter } from '../painter'
import type { ReferencePack, Shelf } from '../shelf'
import type { PackKey } from '../views'

type ById<Value> = Readonly<Record<string, Value | undefined>>

export interface StyleFrame extends Picture {
  /** How near the camera is. */
  role: string
}

/** What both ways of drawing sheets go by. */
export interface DrawOptions {
  engine: ImageEngine
  draw: Painter['draw']
  ratioId: string
  /** What is there already isn't drawn again; each picture is kept as soon as it is there. */
  shelf: Pick<Shelf, 'known' | 'packOf' | 'givenOf' | 'keep'>
  throwIfCancelled(): void
  onProgress(done: number, total: number): void
  /** `failed`: that view has no picture now. */
  onWarning(message: string, about: { entity: string; view: PackKey; failed?: boolean }): void
  /** Null for a good picture. */
  rejectStill?(picture: Picture, about: { entity: string; view: PackKey }): Promise<PictureFault | null>
  /** Of a reference film: places and things, people, and more of these people. */
  looks?: ById<readonly Picture[]>
  faces?: ById<Picture>
  faceViews?: ById<readonly Picture[]>
  /** What the user wrote on a sheet. */
  notes?: ById<string>
  /** How often the sheets were looked at: the same note asks for another picture each time. */
  round?: number
}

export type { ReferencePack }

export const userNote = (note?: string): string =>
  note ? `USER NOTE — the user flagged this sheet; fix exactly this: ${note}` : ''
export const fixLine = (fix?: string): string =>
  fix ? `FIX (the previous attempt got this wrong): ${fix}` : ''
