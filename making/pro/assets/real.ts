import { withSlashes } from '@/common/media'
import { desktop } from '@/host/bridge'
import {
  closeLookAt,
  type FindOptions,
  findForSlots,
  rankStockForSlot,
  realWebSearchDeps,
} from '@/making/research'
import { importStockAsset } from '@/making/stock'
import { fetchPrinciples } from '../gateway'
import { cropToBox, faceBoxes, talkStill } from './crop'
import { aiImage, aiVideo, cutOut } from './sources/drawn'
import { webImage } from './sources/webImage'
import type { OutsideDeps } from './types'

export interface RunSearch {
  /** The run's id: what a source refused counts for one run. */
  run?: string
  /** The rules of editing for this kind of film, as known by then: a text, or what the gateway calls them. */
  principles?: { keys: readonly string[]; text: string | null }
  signal?: AbortSignal
}

/** The decisions of a plan, for whoever wonders why a picture was chosen. */
async function saveDecisions(projectPath: string, decisions: readonly object[]) {
  const now = Date.now()
  const text = JSON.stringify({ at: new Date(now).toISOString(), slots: decisions }, null, 2)
  const path = `${withSlashes(projectPath).replace(/\/+$/, '')}/logs/picture_choices_${now}.json`
  const answer = await desktop().fs.writeFile(path, text)
  if (!answer.success) throw new Error(answer.error)
}

export function realOutsideDeps({ run, principles, signal }: RunSearch = {}): OutsideDeps {
  const web = realWebSearchDeps()
  const text = principles?.text ?? ''
  const rules = text || (() => fetchPrinciples(principles?.keys, { signal }))
  const options: FindOptions = { run, principles: rules, signal }
  return {
    signal,
    searchPexelsImages: web.searchPexelsImages!,
    searchPixabayImages: web.searchPixabayImages!,
    searchPexelsVideos: web.searchPexelsVideos!,
    searchPixabayVideos: web.searchPixabayVideos!,
    importStockAsset,
    webSearch: (slots, projectPath, onStatus) =>
      findForSlots(slots, projectPath, web, { ...options, onStatus }),
    rankStock: (slot, items) => rankStockForSlot(slot, items, web, options),
    closeLook: (media) => closeLookAt(media, web, text),
    aiImage: (slot, projectPath) => aiImage(slot, projectPath, signal),
    aiVideo: (slot, projectPath) => aiVideo(slot, projectPath, signal),
    webImage,
    cutOut,
    faceBoxes,
    cropToBox,
    talkStill,
    saveDecisions,
    async removeAsset(projectPath, id) {
      await desktop().assetAPI.remove(projectPath, id, true)
    },
  }
}
