import { storedJson, storeJson } from '@/common/basics'
import { createStore } from '@/common/store'

const KEY = 'videoeditor_full_analysis'

/** Whether whole videos are analysed instead of what the cut needs, in every chat. */
export const fullAnalysis = createStore(storedJson(KEY) === 1)
fullAnalysis.subscribe(() => storeJson(KEY, Number(fullAnalysis.get())))
