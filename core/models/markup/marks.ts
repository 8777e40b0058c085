// The marks of their own that families of models write, as far as servers hand them on.

const TAGS = 'think|thinking|thought|reasoning';

/** What may stand before a call on its line. Some models write blanks without end, and reading them has to stay quick. */
export const INDENT = '[ \\t>]{0,40}';

/** From here on a reply may hold more than plain words. */
export const MARKUP = new RegExp(
  [
    '<[|｜]',
    `</?(?:\\w+:)?(?:tool_calls?|tool_response|tools|function_calls?|function|invoke|${TAGS}|start_of_turn|end_of_turn|s)\\b[^\\n<]{0,80}>`,
    '\\[(?:TOOL_CALLS|/?THINK|/?INST)\\]',
    `\\n${INDENT}(?:\`\`\`|\\{|\\[${INDENT}\\{)`,
    '\\{\\s{0,9}"(?:id|type|name|function|tool)"\\s{0,9}:',
  ].join('|'),
);

/** Some models go on to write what the others say next. */
export const NEXT_TURN =
  /<\|im_start\|>(?:user|system|tool)|<start_of_turn>user|<\|start_header_id\|>user|<\|user\|>/;

/** One that is never closed goes on to the end, if it stands on a line of its own. */
export const THOUGHTS = [
  new RegExp(`(?<!\`)<(${TAGS})>(.*?)</\\1>`, 'gs'),
  new RegExp(`(?<=\\n[ \\t]*)<(${TAGS})>(.*)$`, 'gs'),
  /(<\|channel\|>)analysis[^<]*<\|message\|>(.*?)(?=<\|(?:end|start|channel|call|return)\|>|$)/gs,
];

/** Between these marks stands a call and nothing else. */
export const MARKED_CALLS = [
  /(?<!`)<((?:\w+:)?(?:tool_call|function_call)|tools)>(.*?)(?:<\/\1>|(?=<\1>)|$)/gs,
  /(?<!`)<(function|(?:\w+:)?invoke)((?:=| name=)[^\n>]+>.*?)(?:<\/\1>|(?=<\1\b)|$)/gs,
  /(\[TOOL_CALLS\])(.*?)(?=\[TOOL_CALLS\]|<\/s>|$)/gs,
  /(<[|｜](?:tool[_▁]call(?:[_▁](?:begin|start))?|python_tag)[|｜]>)(.*?)(?:<[|｜]\/?(?:tool[_▁]call(?:[_▁]end)?|eom_id|eot_id)[|｜]>|$)/gs,
  /(to=functions\.)(.*?)(?:<\|(?:call|end|start)\|>|$)/gs,
  /(```tool_code)\b(.*?)(?:```|$)/gs,
];

/** A call without any marks, also after other words. Only its shape tells, and that the tool exists. */
export const BARE_CALL =
  /(?:\n[ \t>]*(```\w*\s*)?|(?<= ))\[?\s{0,40}\{\s{0,40}(?:"(?:id|type)"\s*:\s*"[^"]*"\s*,\s*)*"(?:name|function|tool)"\s*:\s*(?:\{\s*"name"\s*:\s*)?"([^"\n]+)"\s*(?:,\s*"(?:arguments|parameters|args|input)"\s*:|\}\s*$)/;

/** Whoever explains them puts them between backticks. */
export const MARKS = new RegExp(
  `(?<!\`)(?:${[
    '<\\|(?:im_start|start|channel|constrain)\\|>\\s*\\w*',
    '<\\|start_header_id\\|>\\w*<\\|end_header_id\\|>',
    '<[|｜][\\w▁/]{1,40}[|｜]>',
    '<(?:start|end)_of_turn>(?:model)?',
    '</s>\\s*$',
    '\\[/?INST\\]',
    `</?(?:\\w+:)?(?:tool_calls?|tool_response|function_calls?|${TAGS})>`,
  ].join('|')})`,
  'g',
);
