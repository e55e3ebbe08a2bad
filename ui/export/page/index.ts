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

/** Draws a film frame by frame for the host, in a window that nobody sees. */
export function showExportPage() {
  const payload = globalThis.__EXPORT_TIMELINE__ ?? NOTHING
  createRoot(document.getElementById('root')!).render(createElement(TimelineRenderApp, { payload }))
}
