import { useEffect, useState } from 'react'
import type { DesktopApi } from '@/host/bridge'
import { SettingRow } from './rows'

type SystemInfo = Awaited<ReturnType<DesktopApi['system']['getInfo']>>

export function AboutSection() {
  const [info, setInfo] = useState<SystemInfo | null>(null)
  useEffect(() => {
    globalThis.desktopApi?.system.getInfo().then(setInfo, () => {})
  }, [])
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
