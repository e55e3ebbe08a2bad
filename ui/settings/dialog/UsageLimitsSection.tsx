/*
 * Shows this month's estimated cloud costs, the limit for each feature and how much of the free
 * quota is used up. One summary from the desktop bridge feeds everything: it is fetched once,
 * replaced by each change event and replaced again by the answer to a new limit. Outside the
 * desktop app a short message stands in its place.
 */
import { useEffect, useState } from 'react'
import { formatEuro } from '@/common/basics'
import type { UsageSummary } from '@/host/bridge'
import { cx, EmptyState, ErrorBanner, Icon, InlineNumberField, SmallButton, useTask } from '@/ui/shell/kit'
import { SectionTitle } from './rows'
import { formatCount, formatStorageSize, formatUsageMonth } from './usageText'

type Feature = UsageSummary['features'][number]

/**
 * The width is held between 0 and 100 percent, so a ratio of 1.4 fills the bar and does not
 * overflow it. The colour is decided by the caller, not by the ratio.
 */
const UsageBar = ({ ratio, alarm }: { ratio: number; alarm: boolean }) => (
  <div className="h-1 overflow-hidden rounded-full bg-text/12">
    <div
      className={cx('h-full rounded-full', alarm ? 'bg-error' : 'bg-accent')}
      style={{ width: `${Math.min(1, Math.max(0, ratio)) * 100}%` }}
    />
  </div>
)

export function UsageLimitsSection() {
  const usage = globalThis.desktopApi?.usage
  const [summary, setSummary] = useState<UsageSummary | null>(null)
  // Fetches the present state and subscribes to later ones; what onChanged returns serves as the
  // cleanup. If the fetch fails, the section stays empty until a change event brings a summary.
  useEffect(() => {
    usage?.getSummary().then(setSummary, () => {})
    return usage?.onChanged(setSummary)
  }, [usage])
  // Both early returns stand below the hooks, which must run on every render.
  if (!usage) return <EmptyState icon="savings" message="Kostenlimits gibt es nur in der Desktop-App." />
  if (!summary) return null
  return (
    <>
      <p className="flex items-center gap-2 text-[13px]">
        <Icon name="savings" className="text-muted" />
        {formatUsageMonth(summary.month)}: {formatEuro(summary.total.spentEur)} geschätzt
      </p>
      <SectionTitle>Monatslimit</SectionTitle>
      {summary.features.map((feature) => (
        <UsageFeatureRow
          key={feature.id}
          feature={feature}
          onCap={(cap) => void usage.setLimits({ cloudSync: cap }).then(setSummary, () => {})}
        />
      ))}
      <FreeQuota summary={summary} />
      <p className="mt-6 text-xs text-muted">
        Alle Beträge sind Schätzungen nach Googles öffentlicher Firebase-Preisliste (Stand {summary.pricedAt}
        ), nicht die Rechnung. Gezählt wird nur, was diese App aufruft. Ein Budget unter Abrechnung in der
        Google Cloud Console warnt nur, es stoppt nichts.
      </p>
    </>
  )
}

function UsageFeatureRow({ feature, onCap }: { feature: Feature; onCap: (cap: number) => void }) {
  const { label, capEur: cap, spentEur: spent, refusals } = feature
  // Neither a missing limit nor a limit of 0 raises the badge. With a limit of 5, spending of
  // exactly 5 already counts as reached.
  const isReached = cap !== null && cap > 0 && spent >= cap
  // The bar shows spending against the limit: 4 of 10 gives 40 percent. Without a limit above 0
  // there is nothing to divide by, so any spending fills the bar and none leaves it empty; it then
  // keeps the normal colour, because isReached is false.
  return (
    <div className="flex flex-col gap-1.5 py-2">
      <div className="flex items-center gap-2 text-[13px]">
        {label}
        {isReached && (
          <span className="rounded-full bg-error-container px-1.5 text-[11px] leading-4 text-on-error-container">
            Limit erreicht
          </span>
        )}
        <span className="ml-auto text-xs tabular-nums">{formatEuro(spent)} /</span>
        <InlineNumberField
          value={cap ?? 0}
          unit=" €"
          min={0}
          max={10_000}
          step={0.5}
          decimals={2}
          pad
          comma
          title="Monatslimit in Euro — klicken zum Bearbeiten"
          onChange={onCap}
        />
      </div>
      <UsageBar ratio={cap ? spent / cap : spent > 0 ? 1 : 0} alarm={isReached} />
      <p className="text-xs text-muted">
        {cap === 0
          ? 'Nur im kostenlosen Firebase-Kontingent (unten). Speicher ist nur bei einem Bucket in einer US-Region gratis.'
          : 'Kosten über dem kostenlosen Kontingent, bis zu diesem Monatslimit.'}
        {refusals > 0 && ` ${formatCount(refusals)}× blockiert`}
      </p>
    </div>
  )
}

function FreeQuota({ summary }: { summary: UsageSummary }) {
  const { busy, error, run } = useTask()
  // Only a failure is taken from the answer, thrown so that the banner shows it. The bars below
  // draw from the summary alone, so new figures must arrive through that.
  const measure = () =>
    run(async () => {
      // Loaded on the first press, so looking at the limits does not need the cloud code.
      const { cloudApi, cloudErrorText } = await import('@/ui/cloud')
      const answer = await cloudApi.measureCloudStorage()
      if (!answer.success) throw new Error(cloudErrorText(answer.error))
    })
  return (
    <>
      <div className="mt-6 flex items-center justify-between">
        <SectionTitle>Firebase — kostenloses Kontingent</SectionTitle>
        <SmallButton loading={busy} onClick={measure}>
          Speicher neu messen
        </SmallButton>
      </div>
      <ErrorBanner error={error} className="my-2" />
      {summary.firebase.map(({ id, label, used, free, bytes }) => {
        // Byte counts become sizes, such as 12 KB for 12288, and the rest plain numbers, such as
        // 50.000. Both sides of the slash use the same format.
        const format = bytes ? formatStorageSize : formatCount
        return (
          <div key={id} className="flex flex-col gap-1.5 py-2">
            <div className="flex justify-between text-[13px]">
              {label}
              <span className="text-xs text-muted tabular-nums">
                {format(used)} / {format(free)}
              </span>
            </div>
            <UsageBar ratio={used / free} alarm={used >= free} />
          </div>
        )
      })}
    </>
  )
}
