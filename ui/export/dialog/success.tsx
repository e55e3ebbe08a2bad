import { counted, fileNameOf } from '@/common/basics'
import { findFormat, formatControls, fpsOf } from '@/common/export'
import type { Size } from '@/common/geometry'
import { Emoji } from '@/ui/shell/fonts'
import { Button, DialogFooter, Icon, Modal } from '@/ui/shell/kit'
import { OpenFile } from '../OpenFile'
import type { ExportedFilm } from './film'
import type { ExportSettings } from './settings'

const TIPS: Record<string, string> = {
  mp4: 'MP4 mit H.264 ist das am weitesten verbreitete Format und funktioniert auf fast allen Geräten.',
  webm: 'WebM ist optimiert für Web-Wiedergabe und bietet gute Qualität bei kleiner Dateigröße.',
  mov: 'MOV ist ideal für die Weiterbearbeitung in professionellen Schnittprogrammen wie Final Cut Pro.',
}

interface SuccessViewProps {
  film: ExportedFilm
  settings: ExportSettings
  size: Size
  onClose: () => void
}

export function SuccessView({ film, settings, size, onClose }: SuccessViewProps) {
  const { path, captionsPaths, warnings } = film
  const format = findFormat(settings.format)!
  const isRare = format.id === 'mp4' && (settings.codec ?? 'h264') !== 'h264'
  const tip = isRare ? null : TIPS[format.id]
  const isFlawless = warnings.length === 0
  const isFilm = format.group === 'video'
  const what = isFilm ? 'Video' : format.label
  const { size: hasSize, rate: hasRate } = formatControls(format.id, 'desktop', settings.codec)
  const details = {
    ...(hasSize && { 'Auflösung:': `${size.width}x${size.height}` }),
    'Format:': format.label,
    ...(hasRate && { 'Bildrate:': `${fpsOf(format.id, settings.fps).toLocaleString('de-DE')} fps` }),
    ...(film.reusedFrames && {
      'Übernommen:': `${counted(film.reusedFrames, 'Bild', 'Bilder')} aus einem früheren Export`,
    }),
  }
  return (
    <Modal
      size="lg"
      title={`${what} exportiert${isFlawless ? '!' : ' – bitte prüfen'}`}
      icon={isFlawless ? 'check_circle' : 'warning'}
      iconClassName={isFlawless ? 'text-success' : 'text-warning'}
      onClose={onClose}
      footer={
        <DialogFooter>
          <Button autoFocus size="md" onClick={onClose}>
            Schließen
          </Button>
        </DialogFooter>
      }
    >
      <p className="text-[13px] text-muted">
        {isFilm ? 'Dein Video' : 'Deine Datei'} wurde erstellt und gespeichert.
      </p>
      {!isFlawless && (
        <ul className="flex select-text flex-col gap-2 rounded-lg border border-warning/40 p-3 text-[13px]">
          {warnings.map((warning) => (
            <li key={warning}>{warning}</li>
          ))}
        </ul>
      )}
      <div className="flex items-center gap-3 rounded-lg bg-text/5 p-3">
        <Icon name="movie" size={24} className="shrink-0 text-muted" />
        <div className="min-w-0 select-text text-xs">
          <p className="truncate font-medium text-[13px]">{fileNameOf(path)}</p>
          <p className="text-muted">
            {isFilm ? `${format.id.toUpperCase()} Video` : format.label} • Gespeichert
          </p>
          <p className="wrap-anywhere text-muted">{path}</p>
          {captionsPaths.length > 0 && (
            <p className="wrap-anywhere text-muted">Untertitel: {captionsPaths.map(fileNameOf).join(', ')}</p>
          )}
          <OpenFile path={path} />
        </div>
      </div>
      <section>
        <h3 className="mb-1 font-medium text-[13px]">Export-Details:</h3>
        <dl className="grid grid-cols-[96px_1fr] text-muted text-xs leading-5">
          {Object.entries(details).map(([name, value]) => (
            <div key={name} className="contents">
              <dt>{name}</dt>
              <dd className="text-text">{value}</dd>
            </div>
          ))}
        </dl>
      </section>
      {tip && (
        <p className="rounded-lg bg-text/5 p-3 text-muted text-xs">
          <Emoji of="💡" /> <strong className="font-semibold text-text">Tipp</strong> {tip}
        </p>
      )}
    </Modal>
  )
}
