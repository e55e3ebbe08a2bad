/*
 * Starts the page as export page, second screen or application; the application's code is loaded
 * only once keepStorage has resolved.
 */
import { isExportPage, startExportPage } from '@/ui/export'
import { isSecondScreen, startSecondScreen } from '@/ui/second-screen'
import { keepStorage } from '@/ui/shell/storage'
import './styles.css'

if (isExportPage()) void startExportPage()
else if (isSecondScreen()) void startSecondScreen()
else
  void keepStorage()
    .then(() => import('@/ui/app'))
    .then(({ startApplication }) => startApplication())
