/** The field that somebody was in when they went to another window, which gives it the focus again when they return. */
let waiting: EventTarget | null = null;

// A look at another window leaves no field. "14" would become 14:00 meanwhile, and swallow the 30 that is typed next, and
// half a name would come back marked, to vanish with its next letter.
addEventListener(
  'focusout',
  (event) => {
    if (event.target !== document.activeElement) return;
    waiting = event.target;
    event.stopPropagation();
  },
  true,
);
addEventListener(
  'focusin',
  (event) => {
    if (event.target === waiting) event.stopPropagation();
    waiting = null;
  },
  true,
);
