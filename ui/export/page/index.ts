import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import type { ExportTimelinePayload } from '@/common/project'
import { TimelineRenderApp } from './TimelineRenderApp'

declare global {
  /** Set by the host before any script of the page. */
  var __EXPORT_TIMELINE__: ExportTimelinePayload | undefined
}

const NOTHING: ExportTimelinePayload = {
  version: 2,
  tracks: [],
  media: [],
  unresolvedMedia: [],
  canvasSettings: {
    width: 1920,
    height: 1080,
    fps: 30,
    aspectRatio: '1920:1080',
    backgroundColor: '#000000',
  },
  editorState: { canvasWidth: 1920, canvasHeight: 1080, fps: 30, proxyMode: 'full', duration: 0 },
  startSec: 0,
  endSec: 0,
  durationSec: 0,
}

/** Leaves only the clips of a film: nothing behind them has a colour. */
function withoutGround(payload: ExportTimelinePayload): ExportTimelinePayload {
  const root = document.getElementById('root')!
  for (const element of [document.documentElement, document.body, root])
    element.style.background = 'transparent'
  const { canvasSettings, editorState } = payload
  return {
    ...payload,
    canvasSettings: { ...canvasSettings, backgroundColor: 'transparent', backgroundImage: null },
    editorState: { ...editorState, backgroundLayers: [] },
  }
}

/** Draws a film frame by frame for the host, in a window that nobody sees. */
export function showExportPage() {
  const given = globalThis.__EXPORT_TIMELINE__ ?? NOTHING
  const payload = given.transparent ? withoutGround(given) : given
  createRoot(document.getElementById('root')!).render(createElement(TimelineRenderApp, { payload }))
}
