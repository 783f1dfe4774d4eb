/*
 * Loads the front page and expects no console error or uncaught exception by the time its root has
 * content. The listeners come before the navigation, so early complaints count too.
 */
import { expect, test } from '@playwright/test'

test('the app page loads without a policy violation', async ({ page }) => {
  const complaints: string[] = []
  page.on('console', (message) => {
    if (message.type() === 'error') complaints.push(message.text())
  })
  page.on('pageerror', (error) => complaints.push(error.message))
  await page.goto('/')
  await expect(page.locator('#root')).not.toBeEmpty()
  expect(complaints).toEqual([])
})
