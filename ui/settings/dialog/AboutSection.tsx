/*
 * Shows the name of the application and, once they are loaded, facts about the installation,
 * leaving out those without a value.
 */
import { useLoaded } from '@/ui/shell/kit'
import { SettingRow } from './rows'

export function AboutSection() {
  // Without a desktopApi the whole chain gives undefined, as a failed getInfo does, and no facts
  // are shown.
  const info = useLoaded(async () => globalThis.desktopApi?.system.getInfo().catch(() => undefined))
  const facts = info
    ? [
        ['Version', info.version],
        ['System', `${info.platform} ${info.arch}`],
        ['Anzeige', info.engineVersion],
        ['Daten', info.userDataPath],
      ].filter(([, value]) => value)
    : []
  return (
    <>
      <p className="mb-3 text-[20px] font-black tracking-tighter text-accent italic">Z&amp;Q</p>
      <SettingRow label="Zerquill" description="Zerquill & Works Studio" />
      {facts.map(([label, value]) => (
        <SettingRow key={label} label={label!}>
          <span className="max-w-96 text-right text-xs wrap-anywhere text-muted select-text">{value}</span>
        </SettingRow>
      ))}
    </>
  )
}
