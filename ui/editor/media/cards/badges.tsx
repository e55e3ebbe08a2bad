import type { MediaItem } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { missingText } from './texts'

const Badge = ({ title, children }: { title: string; children: React.ReactNode }) => (
  <span title={title} className="rounded bg-scrim px-1 font-medium text-[11px] text-text leading-4">
    {children}
  </span>
)

export const UsageBadge = ({ count }: { count: number }) =>
  count > 0 && <Badge title={`Used ${count} time${count === 1 ? '' : 's'} in timeline`}>×{count}</Badge>

/** Tells of a file that is gone, or has become another one. */
export function FileBadge({ item: { status } }: { item: MediaItem }) {
  if (status === 'offline')
    return <Badge title="Die Datei ist nicht mehr an ihrem Platz — Rechtsklick zum Verknüpfen">fehlt</Badge>
  if (status !== 'replaced') return null
  return (
    <Badge title="An ihrem Platz liegt eine andere Datei als die, aus der geschnitten wurde — Rechtsklick zum Übernehmen oder Verknüpfen">
      andere Datei
    </Badge>
  )
}

function SubclipBadge({ item }: { item: MediaItem }) {
  const parent = useEditorSelector((state) => state.media.find(({ id }) => id === item.parentMediaId)?.name)
  const seconds = (value: number | undefined) => `${(value ?? 0).toFixed(1)}s`
  const range = `${seconds(item.subclipIn)} - ${seconds(item.subclipOut)}`
  return <Badge title={`Subclip of ${parent ?? 'master'} [${range}]`}>SUB</Badge>
}

/** What a person should know of a video or picture before using it. */
export function MediaBadges({ item }: { item: MediaItem }) {
  const { vfrConformStatus: conforming, masterClipEffects: effects } = item
  const percent = Math.round(conforming?.progress ?? 0)
  return (
    <>
      <FileBadge item={item} />
      {item.missingFrom !== undefined && <Badge title={missingText(item)}>unvollständig</Badge>}
      {item.isSubclip && <SubclipBadge item={item} />}
      {conforming?.status === 'conforming' ? (
        <Badge title={`Konvertiere zu CFR... ${percent}%`}>{percent}%</Badge>
      ) : (
        item.isVFR && <Badge title="Variable Frame Rate — Rechtsklick zum Konvertieren in CFR">VFR</Badge>
      )}
      {item.isGrowing && (
        <Badge title="Wird noch aufgezeichnet oder kopiert — die Dauer aktualisiert sich">LIVE</Badge>
      )}
      {effects && effects.length > 0 && <Badge title={`${effects.length} Master-Clip-Effekt(e)`}>fx</Badge>}
    </>
  )
}
