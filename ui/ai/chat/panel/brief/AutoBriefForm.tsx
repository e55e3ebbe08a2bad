import { useEffect, useMemo, useState } from 'react'
import type { OpenProject } from '@/common/editing'
import { styleById, VIDEO_STYLES, videoTypeById } from '@/common/generation'
import { shallowEqual } from '@/common/store'
import { clock } from '@/common/time'
import {
  type AutoBrief,
  autoBrief,
  chooseForNextFilm,
  folderAround,
  inPlace,
  inShapeOf,
  orderRead,
} from '@/making/auto'
import { loadChatList } from '@/making/chat/storage'
import { whyNotLocal } from '@/making/generation'
import { useProjectFolders } from '@/ui/projects'
import { cx, Icon, PlainButton, Toggle, useLoaded } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { filmOf } from '../../hook'
import { EngineRows, FilmLookRow, ImageRow } from './EngineRows'
import { type EngineFacts, engineFacts, type HasKey, needsLips, statusLines } from './engines'
import { FolderRow } from './FolderRow'
import { LengthRow } from './LengthRow'
import { LookRows, TypeRow } from './LookRows'
import type { RowProps } from './rows'
import { type LooseSeries, SeriesRow, seriesTitle, useLooseSeries } from './SeriesRow'
import { SubtitleStyleRows } from './SubtitleRows'
import { useEngines, useLacksLips } from './useServices'
import { VoiceRows } from './VoiceRows'

const CUTS =
  'An: die Bilder wechseln frei — manche Clips setzen das Schlussbild des vorherigen fort, andere beginnen mit einem neuen Bild. Aus: eine durchgehende Aufnahme innerhalb eines Ortes; nur ein Ortswechsel beginnt mit einem neuen Bild (langsamer und teurer).'

function summary(
  { targetSeconds, reference, styleId, ratioId, projectFolder, seriesId }: AutoBrief,
  { engine }: EngineFacts,
  series: LooseSeries,
): string {
  const look = reference
    ? `Referenz: ${reference.name}${reference.saved ? ' (gespeichert)' : ''}`
    : (styleById(styleId) ?? VIDEO_STYLES[0]!).label
  const episodeOf = series.find(({ id }) => id === seriesId)
  const place = projectFolder
    ? `Ordner: ${projectFolder.name}`
    : episodeOf && `Serie: ${seriesTitle(episodeOf)}`
  return [clock(targetSeconds), look, ratioId, engine?.name ?? 'kein Modell', place]
    .filter(Boolean)
    .join(' · ')
}

interface FieldsProps extends RowProps {
  facts: EngineFacts
  hasKey: HasKey
  simple: boolean
  series: LooseSeries
}

function Fields({ facts, hasKey, simple, series, ...row }: FieldsProps) {
  const { brief, onChange, disabled } = row
  const lacksLips = useLacksLips(needsLips(brief, facts, hasKey, simple))
  return (
    <div className="max-h-[38vh] min-h-0 overflow-y-auto px-3 pb-3">
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(300px,100%),1fr))] gap-x-8">
        <div>
          <LengthRow {...row} engine={facts.engine} />
          <FolderRow {...row} />
          {simple && brief.projectFolder && (
            <p className="text-muted text-xs">
              Eigene Bilder aus „Projekt-Details“ gelten nur für Filme mit „Advanced AI“.
            </p>
          )}
          <TypeRow {...row} />
          <SeriesRow {...row} series={series} />
          <LookRows {...row} />
          <EngineRows {...row} facts={facts} hasKey={hasKey} />
          {!simple && <ImageRow {...row} hasKey={hasKey} />}
        </div>
        <div>
          <VoiceRows {...row} hasKey={hasKey} />
          <Toggle
            label="Untertitel"
            className="min-h-8! text-muted text-xs!"
            disabled={disabled}
            checked={brief.subtitles}
            onChange={(subtitles) => onChange({ subtitles })}
          />
          {brief.subtitles && <SubtitleStyleRows {...row} />}
          <Toggle
            label="Schnitte"
            title={CUTS}
            className="min-h-8! text-muted text-xs!"
            disabled={disabled}
            checked={brief.cuts}
            onChange={(cuts) => onChange({ cuts })}
          />
          <FilmLookRow {...row} />
        </div>
      </div>
      <div className="flex flex-col gap-1 pt-2">
        {statusLines(brief, facts, hasKey, lacksLips).map(({ text, isWarning }) => (
          <p key={text} className={cx('text-xs', isWarning ? 'text-warning' : 'text-muted')}>
            {text}
          </p>
        ))}
      </div>
    </div>
  )
}

interface AutoBriefFormProps {
  /** The open one that the film goes into. */
  project?: Pick<OpenProject, 'state' | 'path'> | null
  chatId: string
  disabled?: boolean
  /** A film of this chat is in the making, also while it waits for the user. */
  isMaking?: boolean
  /** Without the fields of films whose pictures are drawn first. */
  simple?: boolean
}

/** What the next automatic film is to be like. Every change holds at once. */
export default function AutoBriefForm({
  chatId,
  project,
  disabled = false,
  isMaking = false,
  simple = false,
}: AutoBriefFormProps) {
  const { folders } = useProjectFolders()
  const openPath = project?.path
  const { path, around } = useMemo(() => {
    const path = openPath ?? loadChatList().find(({ id }) => id === chatId)?.projectPath
    return { path, around: folderAround(path, folders) }
  }, [openPath, chatId, folders])
  // The film of a project that no editor has open; another one goes beside it.
  const unopened = project || isMaking ? null : path
  const saved = useLoaded(async () => (unopened ? filmOf(unopened) : undefined), unopened)
  const loose = useLooseSeries(disabled)
  const film = project?.state() ?? saved
  const brief = useStoreSelector(
    autoBrief,
    (order) => ({ ...orderRead(inPlace(inShapeOf(film, order), around), null, film), chosen: undefined }),
    shallowEqual,
  )
  const hasKey = useEngines()
  const [isOpen, setOpen] = useState(true)
  // A film in the making, and what came of it, need the room.
  useEffect(() => {
    if (disabled || isMaking) setOpen(false)
  }, [disabled, isMaking])
  if (!hasKey) return null
  const facts = engineFacts(brief, hasKey, whyNotLocal)
  const series = videoTypeById(brief.videoTypeId).dialogue && !brief.projectFolder ? loose : []
  return (
    <section
      aria-label="Auto-Video"
      className="flex min-h-0 flex-col rounded-xl border border-line bg-surface-2"
    >
      <PlainButton
        aria-expanded={isOpen}
        title={isOpen ? 'Einstellungen einklappen' : 'Einstellungen einblenden'}
        className="flex h-9 w-full shrink-0 items-center gap-2 px-3 text-left text-[13px]"
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="chevron_right" className={cx('text-muted transition-transform', isOpen && 'rotate-90')} />
        <span className="font-medium">Auto-Video</span>
        <span className="min-w-0 flex-1 truncate text-muted text-xs">
          {!isOpen && summary(brief, facts, series)}
        </span>
        {facts.problem && <Icon name="warning" size={16} className="text-warning" />}
      </PlainButton>
      {isOpen && isMaking && (
        <p className="px-3 pb-2 text-warning text-xs">
          Das gilt erst für den nächsten Film. Was am jetzigen anders sein soll, schreib in den Chat.
        </p>
      )}
      {isOpen && (
        <Fields
          brief={brief}
          onChange={chooseForNextFilm}
          disabled={disabled}
          facts={facts}
          hasKey={hasKey}
          simple={simple}
          series={series}
        />
      )}
    </section>
  )
}
