import { attempt, mayFail } from '@/common/basics'

const KEY = 'videoeditor_full_analysis'

/** Whether whole videos are analysed instead of what the cut needs. */
export const readFullAnalysis = (): boolean => attempt(() => localStorage.getItem(KEY) === '1', false)

export function storeFullAnalysis(on: boolean): void {
  mayFail('[chat] setting not stored:', () => localStorage.setItem(KEY, on ? '1' : '0'))
}
