import { actionWith } from '@/common/editing'
import { findClip } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { EmptyState, FIELD_LABEL_CLASS, inputClass, useTypedText } from '@/ui/shell/kit'
import { type Fact, fileFacts, projectFacts } from './facts'

const LOG_FIELDS = [
  { key: 'description', label: 'Beschreibung', isLong: true },
  { key: 'scene', label: 'Szene' },
  { key: 'shot', label: 'Einstellung' },
  { key: 'cameraAngle', label: 'Kamerawinkel' },
  { key: 'logNote', label: 'Lognotiz', isLong: true },
  { key: 'comment', label: 'Kommentar', isLong: true },
]

const Heading = ({ children }: { children: string }) => (
  <h3 className="mb-1 font-medium text-xs">{children}</h3>
)

const Facts = ({ facts }: { facts: Fact[] }) => (
  <dl className="mb-3 text-xs">
    {facts.map(([label, value, isMono]) => (
      <div key={label} className="flex gap-3 border-line border-b py-1">
        <dt className="w-20 shrink-0 text-muted">{label}</dt>
        <dd title={value} className={`min-w-0 select-text truncate ${isMono ? 'font-mono text-[11px]' : ''}`}>
          {value}
        </dd>
      </div>
    ))}
  </dl>
)

interface LogFieldProps {
  label: string
  isLong?: boolean
  value: string
  onCommit: (text: string) => void
}

function LogField({ label, isLong, value, onCommit }: LogFieldProps) {
  const field = {
    ...useTypedText(value, onCommit, ({ key }) => key === 'Enter' && !isLong),
    'aria-label': label,
    className: `${inputClass({ size: 'sm' })} w-full`,
  }
  return (
    <div className="mb-2">
      <span className={FIELD_LABEL_CLASS}>{label}</span>
      {isLong ? (
        <textarea {...field} rows={2} className={`${field.className} h-auto resize-y py-1`} />
      ) : (
        <input {...field} />
      )}
    </div>
  )
}

function ProjectOverview() {
  const facts = useEditorSelector(projectFacts, (a, b) => String(a) === String(b))
  return (
    <>
      <Heading>Projekt</Heading>
      <Facts facts={facts} />
      <p className="text-muted text-xs">Clip auswählen, um die Metadaten seiner Mediendatei zu sehen.</p>
    </>
  )
}

export function MetadataSection() {
  const dispatch = useDispatch()
  const clip = useEditorSelector(
    (state) => findClip(state.tracks, state.selectedClipId ?? state.selectedClipIds?.[0])?.clip,
  )
  const item = useEditorSelector((state) => state.media.find(({ id }) => id === clip?.mediaId))
  if (!clip) return <ProjectOverview />
  if (!item)
    return (
      <EmptyState icon="info" message={`„${clip.title || clip.name || 'Clip'}“ hat keine Mediendatei.`}>
        Text, Formen und generierte Clips tragen keine Datei-Metadaten.
      </EmptyState>
    )
  return (
    <>
      <Heading>Datei</Heading>
      <Facts facts={fileFacts(item)} />
      <Heading>Log</Heading>
      {LOG_FIELDS.map(({ key, ...field }) => (
        <LogField
          key={`${item.id} ${key}`}
          {...field}
          value={String(item.metadata?.[key] ?? '')}
          onCommit={(text) =>
            dispatch(actionWith('UPDATE_MEDIA_METADATA', { mediaId: item.id, metadata: { [key]: text } }))
          }
        />
      ))}
    </>
  )
}
