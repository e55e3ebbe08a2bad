/*
 * Turns a piece of FFmpeg work into a result object, so a rejection becomes a logged failure and
 * nothing starts before the programs are initialized.
 */
import type { HandlerResult } from '@/common/results'
import { failed, messageOf } from '@/host/ground'
import { NOT_INITIALIZED, programs } from './programs'

export async function answer<Result extends object>(
  doing: string,
  work: () => Promise<Result>,
): Promise<HandlerResult<Result>> {
  if (!programs.initialized) return NOT_INITIALIZED
  try {
    return { success: true, ...(await work()) }
  } catch (error) {
    console.error(`[FFmpeg] ${doing} error:`, messageOf(error))
    return failed(error)
  }
}
