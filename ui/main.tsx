import { isExportPage, startExportPage } from '@/ui/export'
import { isSecondScreen, startSecondScreen } from '@/ui/second-screen'
import './styles.css'

if (isExportPage()) void startExportPage()
else if (isSecondScreen()) void startSecondScreen()
else void import('@/ui/app').then(({ startApplication }) => startApplication())
