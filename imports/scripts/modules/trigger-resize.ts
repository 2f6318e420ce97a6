/** A click on an element with `data-trigger-resize` lays the page out again after that many milliseconds. */
export function initTriggerResize(): void {
  for (const trigger of document.querySelectorAll('[data-trigger-resize]')) {
    trigger.addEventListener('click', resizeLater)
  }
}

function resizeLater() {
  const delay = document.querySelector<HTMLElement>('[data-trigger-resize]')?.dataset.triggerResize
  setTimeout(() => window.dispatchEvent(new Event('resize')), Number(delay || 300))
}
