export * from './exportPayload'
export { OldFilmNote, useRenewal } from './OldFilmNote'
export { lackOf, madeFilms } from './queue/made'
export { exportQueue, followExportQueue } from './queue/store'
export * from './wysiwygClient'

/** The host opens this page in windows of its own, to draw a film. */
export const isExportPage = () => '__EXPORT_TIMELINE__' in globalThis || location.hash === '#/export-render'

export const startExportPage = () => import('./page').then(({ showExportPage }) => showExportPage())

export const loadFrameExport = () => import('./currentFrame')

export const loadExportQueue = () => import('./queue/run')
