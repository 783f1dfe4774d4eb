/*
 * Draws a deck's large cover as one button with title, counts, a bar of card kinds and a legend,
 * over a blurred copy of its picture. The card derives all of this from its props at each render;
 * only the background is painted by hand, on a tiny canvas in a layout effect that runs again when
 * the image element changes. Without an image there is no canvas, and the stylesheet learns of it
 * through `data-has-img`.
 */
import { useId, useLayoutEffect, useRef } from 'react'
import { Icon } from '../../ui/icons/Icon'
import { formatCount } from '../../utils/text/formatCount'
import { type DeckTotals, splitDeckName } from './homeDeck'
import './deckCover.css'

interface DeckCoverCardProps {
  inert: boolean
  deckName: string
  totals: DeckTotals
  image: HTMLImageElement | null
  onOpen: () => void
}

/** A tiny canvas that the stylesheet stretches is far cheaper than blurring the full picture. */
const ART = { width: 64, height: 63 }
const ART_BLUR_PX = 4
/** Pushes the blur's transparent rim out of the canvas. */
const ART_OVERSCAN = 1.15

/** Today's deck as a large cover; a tap opens its cards. */
export function DeckCoverCard({ inert, deckName, totals, image, onOpen }: DeckCoverCardProps) {
  const { due, newCount, learnCount, reviewCount, totalCount } = totals
  const { title, parentPath } = splitDeckName(deckName)
  const countsId = useId()
  // A deck without cards is not completed: the check mark needs at least one card, with nothing
  // due and nothing new.
  const completed = totalCount > 0 && due === 0 && newCount === 0
  // The bar leaves out kinds with a count of zero, while the legend lists them too. Widths are
  // shares of `totalCount`: 5 new cards of 20 take 25%.
  const segments = [
    { kind: 'learning', label: '学习中', count: learnCount },
    { kind: 'review', label: '复习', count: reviewCount },
    { kind: 'new', label: '新卡', count: newCount },
  ]
  return (
    <section
      className="home-cover deck-cover-art"
      aria-label={`当前牌组 ${title}`}
      data-has-img={image !== null}
      inert={inert}
    >
      {image && <BlurredArt image={image} />}
      <button
        type="button"
        className="home-cover-text num"
        aria-label={`打开牌组 ${title}`}
        aria-describedby={countsId}
        onClick={onOpen}
      >
        <small>
          {completed && <Icon name="check" size={16} />}
          {completed ? '今日已学完' : '今日封面'}
        </small>
        <b className="home-cover-title" lang="en">
          {title}
        </b>
        {parentPath && <small>{parentPath}</small>}
        <span id={countsId} className="home-cover-counts">
          <span>
            <b>{formatCount(due)}</b>待复习
          </span>
          <i />
          <span>
            <b>{formatCount(newCount)}</b>新卡
          </span>
          <small>共 {formatCount(totalCount)} 张</small>
        </span>
        <span className="home-cover-split">
          {segments.map(
            ({ kind, count }) =>
              count > 0 && (
                <i
                  key={kind}
                  data-kind={kind}
                  style={{ width: `${(count / totalCount) * 100}%` }}
                />
              ),
          )}
        </span>
        <span className="home-cover-legend">
          {segments.map(({ kind, label, count }) => (
            <span key={kind}>
              <i className="dot" data-kind={kind} />
              {label} {formatCount(count)}
            </span>
          ))}
        </span>
      </button>
    </section>
  )
}

function BlurredArt({ image }: { image: HTMLImageElement }) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // A layout effect paints before the browser shows the frame, so the canvas does not flash up
  // empty.
  useLayoutEffect(() => {
    const context = canvasRef.current?.getContext('2d')
    // An image without a size would make the scale infinite.
    if (!context || !image.width || !image.height) return
    // The larger ratio fills both sides and crops the rest. A picture of 640 by 1260 gives ratios
    // of 0.1 and 0.05, so the scale is 0.115 and it is drawn 73.6 by 144.9, starting at -4.8 and
    // -40.95.
    const scale = Math.max(ART.width / image.width, ART.height / image.height) * ART_OVERSCAN
    const [width, height] = [image.width * scale, image.height * scale]
    context.clearRect(0, 0, ART.width, ART.height)
    context.filter = `blur(${ART_BLUR_PX}px)`
    context.drawImage(image, (ART.width - width) / 2, (ART.height - height) / 2, width, height)
    // The context keeps its filter, which would otherwise blur the veil as well and fade its
    // edges.
    context.filter = 'none'
    context.fillStyle = 'rgb(0 0 0 / 8%)'
    context.fillRect(0, 0, ART.width, ART.height)
  }, [image])
  return <canvas ref={canvasRef} {...ART} />
}
