import type { CatalogueVoice } from '@/common/voices'
import type { DesktopApi } from '@/host/bridge'
import type { TtsService } from '@/making/voices'

export interface NarrationDeps {
  createTts(): Promise<TtsService>
  elevenVoices?(): Promise<readonly CatalogueVoice[]>
  /** Frees the graphics card. */
  makeRoom(): Promise<unknown>
  join: DesktopApi['narration']['join']
  storage?: Pick<Storage, 'getItem' | 'setItem'>
  retryBackoffMs?: readonly number[]
}

/** What only the user decides. */
export interface NarrationQuestions {
  /** Whether a service may speak so many characters for money; "free" names who would do it for nothing. */
  mayPay(wish: { provider: string; characters: number; free: string | null }): Promise<boolean>
  /** Lines are missing that nobody could speak. */
  withHoles(hole: { missing: number; total: number; reason: string }): Promise<'go on' | 'again' | 'stop'>
}
