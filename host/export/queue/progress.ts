import type { ExportPhase, ExportProgressEvent } from '@/common/export'
import type { CaptureSink } from '../captureJob'

const STATUS: Record<ExportPhase, string> = {
  prepare: 'Quellen werden vorbereitet…',
  mount: 'Vorschau wird geladen…',
  audio: 'Ton wird gemischt…',
  capture: 'Bilder werden aufgenommen…',
  concat: 'Segmente werden zusammengefügt…',
  done: 'Fertig',
}

const AGAIN = ' Ein Teil wird noch einmal gemacht.'

/** Percent when all pictures are there. */
const FINISHING = 96

/** Tells a page how its film comes along. Sound and pictures are made at once, so the percentage only rises. */
export function progressSink(jobId: string, send: (message: ExportProgressEvent) => void): CaptureSink {
  let total = 0
  let highest = 0
  const tell = (phase: ExportPhase, percent: number, frame?: number, suffix = '') => {
    highest = Math.max(highest, Math.round(percent))
    const frames = frame === undefined ? {} : { frame, total }
    send({ jobId, phase, status: STATUS[phase] + suffix, ...frames, percent: highest })
  }
  tell('mount', 1)
  let isCapturing = false
  /** Pictures that were there before some were lost with their encoder. */
  let most = 0
  return {
    write(event) {
      switch (event.event) {
        case 'prepare':
          return tell('prepare', 1 + (event.total ? (3 * event.done) / event.total : 0), 0, ` ${event.name}`)
        case 'mounted':
          total = event.totalFrames
          if (!isCapturing) tell('audio', 5, 0)
          return
        case 'audio':
          if (!isCapturing) tell('capture', 8, 0)
          return
        case 'mixed':
          return tell('audio', 1 + (FINISHING - 1) * event.done)
        case 'progress':
          isCapturing = true
          total = event.total || total
          most = Math.max(most, event.frame)
          tell(
            'capture',
            8 + (total ? (87 * event.frame) / total : 0),
            event.frame,
            event.frame < most ? AGAIN : '',
          )
          if (event.frame >= total) tell('concat', FINISHING, event.frame)
          return
        case 'finish':
          tell('concat', FINISHING + (99 - FINISHING) * event.done, total)
      }
    },
    end: () => tell('done', 100, total),
  }
}
