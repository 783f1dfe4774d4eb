/*
 * Drives the developers' vocabulary page in a browser along two paths. The first answers a full
 * round by a fixed rule, saves it, and compares what the screen showed with the record exported
 * after a reload. The second plants a record in local storage and opens it while the word table
 * fails to load.
 */
import { readFile } from 'node:fs/promises'
import { expect } from '@playwright/test'
import type { LabComparison, LabRecord } from '../../src/lab/labRecord'
import { test } from './steps/developerPages'

// One worker, so one build.
test.describe.configure({ mode: 'default' })

const LAB = '/src/lab/vocab-lab.html'

test('forty answers give two estimates, which outlast a reload and are exported', async ({
  page,
}) => {
  // The match is exact because 认识 is also part of 不认识, and a looser one would find both buttons.
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.goto(LAB)
  await expect(page.getByText(/^数据就绪 · [\d,]+ 词 · 档位索引已构建$/)).toBeVisible()
  await expect(page.getByText('历史记录')).toBeHidden()
  await button('开始测试（40 题）').click()
  for (let number = 1; number <= 40; number++) {
    const line = await page.getByText(`第 ${number} / 40 题`).innerText()
    // Only the newer model lets a tier of vague words pass.
    const answer = line.includes('CET4') ? '模糊' : '不认识'
    // Word 5 is the first invented word, at index 4 below. Claiming to know it gives the 1/6.
    await button(line.includes('基础') || number === 5 ? '认识' : answer).click()
  }
  await expect(page.getByText('NM-0009.01 · 二值边界 · 已掌握词汇量')).toBeVisible()
  await expect(page.getByText(/^\+[\d,]+ 词$/)).toBeVisible()
  await expect(page.getByText('1/6', { exact: true })).toBeVisible()
  const shown = await page.getByText(/^[\d,]+（[\d,]+–[\d,]+）$/).allInnerTexts()

  await button('查看逐词明细').click()
  // The header is row 0, so 40 words make 41 rows and row 5 is word 5.
  await expect(page.getByRole('row')).toHaveCount(41)
  await expect(page.getByRole('row').nth(5)).toContainText('pseudo-伪认识')
  await button('← 返回结果').click()
  await button('保存并返回').click()

  await page.reload()
  // The wait begins before the click and is awaited after it, so the event can't slip by.
  const downloading = page.waitForEvent('download')
  await button('导出全部记录 JSON').click()
  const download = await downloading
  expect(download.suggestedFilename()).toMatch(/^vocab-lab-\d{4}(-\d\d){5}\.json$/)
  const records: LabRecord[] = JSON.parse(await readFile(await download.path(), 'utf8'))
  expect(records).toHaveLength(1)
  const { items, result } = records[0]!
  const positions = (phase: string) =>
    items.filter((item) => item.phase === phase).map(({ index }) => index)
  expect(positions('pseudo')).toEqual([4, 10, 16, 22, 28, 34])
  expect(positions('phase1')).toHaveLength(16)
  const { robust, current } = result as LabComparison
  expect([robust.raw.boundaryTier, current.boundaryTier]).toEqual([2, 1])
  // From a text such as 3,456（3,000–4,000） the first comma is removed, then parsing stops at the
  // bracket and gives 3456. One comma is enough below a million.
  expect(shown.map((text) => Number.parseInt(text.replace(',', ''), 10))).toEqual(
    [robust.estimateSize, current.estimateSize].map(Math.round),
  )

  await page.getByRole('button', { name: /NM-0009.01 · CET6 · 现行/ }).click()
  await expect(page.getByText(shown[0]!)).toBeVisible()
})

test('a record with one estimate opens, also when the words cannot be loaded', async ({ page }) => {
  await page.route('**/coca-frequency.json', (route) => route.abort())
  await page.addInitScript(() => {
    // The estimate stands directly in the result, not under robust and current, and is shown
    // rounded as 21,346.
    const result = {
      estimateSize: 21_345.6,
      boundaryTier: 7,
      boundaryProgress: 0.95,
      tierRates: [1],
    }
    localStorage.vocab_lab_history = JSON.stringify([{ startedAt: 0, items: [], result }])
  })
  await page.goto(LAB)
  await expect(page.getByText('加载数据中…')).toBeVisible()
  await expect(page.getByRole('button', { name: '开始测试' })).toBeDisabled()
  await page.getByRole('button', { name: 'NM-0001.01 · 超纲' }).click()
  for (const text of ['21,346', '高阶词表', '旧记录：无参考区间', '观测率: 基础 100%']) {
    await expect(page.getByText(text)).toBeVisible()
  }
  await expect(page.getByText('差值')).toBeHidden()
})
