/*
 * Fits a form to the measured cutting speed of a reference film and returns a changed copy.
 * Without a median shot length the form comes back as it is.
 */
import { clamp } from '@/common/basics'
import type { ReferenceStyleMeasure } from '../records'
import type { SubtitlePlace, VideoForm } from './types'

const PLACES: Readonly<Record<string, SubtitlePlace>> = {
  oben: { position: 'top' },
  mitte: { at: { x: 0.5, y: 0.5 } },
  unten: { position: 'bottom' },
}

/**
 * An unknown cut rate counts as zero and so as "calm".
 */
function paceOf(cutsPerMinute: number | null): string {
  if ((cutsPerMinute ?? 0) >= 20) return 'fast'
  return (cutsPerMinute ?? 0) >= 8 ? 'brisk' : 'calm'
}

/** A form that is cut as fast as a reference film, with its words where that film has them. */
export function applyReferenceRhythm(form: VideoForm, measure?: ReferenceStyleMeasure | null): VideoForm {
  if (!form || !measure?.medianShotS) return form
  // Allows 1.3 times the median shot, rounded up to half seconds. toFixed drops the tiny
  // floating-point remainder that would otherwise push an exact value up by another half second.
  const longest = clamp(Math.ceil(Number((measure.medianShotS * 1.3 * 2).toFixed(6))) / 2, 1.5, 10)
  const place = PLACES[measure.text?.placement ?? '']
  // Both ways of placing subtitles are taken out first, so that a new one cannot end up beside the
  // old.
  const { position: _, at: __, ...style } = form.subtitles ?? {}
  return {
    ...form,
    maxLineSeconds: Math.min(longest, form.maxLineSeconds ?? longest),
    pace: paceOf(measure.cutsPerMinute),
    ...(form.subtitles && place && { subtitles: { ...style, ...place } }),
  }
}
