export interface DashboardProps {
  initialSidebarItem: string
  visible: boolean
  onOpenProject: (path: string) => void
}

export function Dashboard(_props: DashboardProps) {
  return <main className="p-6">Startseite</main>
}
