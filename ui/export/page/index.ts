import { createElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { PASS_GROUNDS } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { withShapes } from './passes'
import { TimelineRenderApp } from './TimelineRenderApp'

declare global {
  /** Set by the host before any script of the page. */
  var __EXPORT_TIMELINE__: ExportTimelinePayload | undefined
  /** For the host, when it has opened the page before it knew the film. */
  var showExportFilm: (payload: ExportTimelinePayload) => void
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

/** Leaves only the clips of a film, on a colour of their own. */
const onGround = (payload: ExportTimelinePayload, backgroundColor: string): ExportTimelinePayload => ({
  ...payload,
  canvasSettings: { ...payload.canvasSettings, backgroundColor, backgroundImage: null },
  editorState: { ...payload.editorState, backgroundLayers: [] },
})

function withoutGround(payload: ExportTimelinePayload): ExportTimelinePayload {
  const root = document.getElementById('root')!
  for (const element of [document.documentElement, document.body, root])
    element.style.background = 'transparent'
  return onGround(payload, 'transparent')
}

/** Expressions may read every composition. */
function withOpenOne(payload: ExportTimelinePayload): ExportTimelinePayload {
  const { tracks, editorState, openCompositionId } = payload
  const compositions = editorState.compositions?.map((one) =>
    one.id === openCompositionId ? { ...one, tracks } : one,
  )
  return compositions ? { ...payload, editorState: { ...editorState, compositions } } : payload
}

function asWanted(payload: ExportTimelinePayload): ExportTimelinePayload {
  const { renderPass } = payload
  if (renderPass) return onGround(withShapes(payload), PASS_GROUNDS[renderPass])
  return payload.transparent ? withoutGround(payload) : payload
}

/** Draws a film frame by frame for the host, in a window that nobody sees. */
export function showExportPage() {
  const root = createRoot(document.getElementById('root')!)
  let films = 0
  globalThis.showExportFilm = (film) => {
    const payload = asWanted(withOpenOne(film))
    flushSync(() => root.render(createElement(TimelineRenderApp, { key: films++, payload })))
  }
  showExportFilm(globalThis.__EXPORT_TIMELINE__ ?? NOTHING)
}
