const ONBOARDING_STEPS = ['welcome', 'you', 'design', 'help', 'style', 'brain', 'ready'] as const;
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number];

/** A further vorl needs no welcome, and its owner is known. */
export const onboardingSteps = (isOwnerKnown: boolean, needsBrain: boolean): readonly OnboardingStep[] =>
  ONBOARDING_STEPS.slice(isOwnerKnown ? 2 : 0).filter((step) => needsBrain || step !== 'brain');

/** One flag for each progress dot: on for the steps already reached. The welcome has none. */
export function stepProgress(steps: readonly OnboardingStep[], current: OnboardingStep): boolean[] {
  const reached = steps.indexOf(current);
  return steps.flatMap((step, i) => (step === 'welcome' ? [] : [i <= reached]));
}

export const HELP_TOPICS = [
  'Email & inbox',
  'Calendar & scheduling',
  'Research',
  'Writing & editing',
  'Coding',
  'Money & bills',
  'Travel plans',
  'Health & fitness',
  'Shopping',
  'Learning',
  'Home & errands',
  'Staying organized',
  'Homework & studying',
  'Creative projects',
  'Habits & goals',
  'Cooking & meals',
  'Gifts & plans with friends',
] as const;
