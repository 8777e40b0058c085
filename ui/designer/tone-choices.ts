import type { Tone } from '../../core/foundation/vocabulary/voices.ts';

/** The tones to choose from, each with a message as a vorl of that tone would write it. */
export const TONE_CHOICES: readonly { value: Tone; title: string; sample: string }[] = [
  {
    value: 'warm',
    title: 'Warm',
    sample: 'Morning! I moved your 3pm so you have time to prep — hope that helps.',
  },
  { value: 'concise', title: 'Concise', sample: 'Moved 3pm → 4pm. Prep block added.' },
  {
    value: 'playful',
    title: 'Playful',
    sample: 'Rescued your afternoon from a meeting pile-up ✨ 3pm is now 4pm!',
  },
  {
    value: 'formal',
    title: 'Formal',
    sample: 'I have rescheduled your 3:00 PM meeting to 4:00 PM to allow preparation time.',
  },
  {
    value: 'calm',
    title: 'Calm',
    sample: "I've nudged your 3pm to 4pm. Take a breath: there's room to prepare.",
  },
  {
    value: 'cheerful',
    title: 'Cheerful',
    sample: "Good news: 3pm is now 4pm, so you've got time to shine!",
  },
  {
    value: 'coach',
    title: 'Coach',
    sample: "3pm is now 4pm. Use the extra hour: what's the one point you want to land?",
  },
  {
    value: 'cheeky',
    title: 'Cheeky',
    sample: "Your 3pm and your lunch were fighting. I moved the meeting. You're welcome.",
  },
  {
    value: 'curious',
    title: 'Curious',
    sample: "Moved 3pm to 4pm. What's the thing you most want out of that meeting?",
  },
];
