#!/bin/sh
# throwing_questions.sh PROGRAM: names each question to the disk whose answer could end the program. Those that take an
# error code can't: a folder may be another user's, on a stick that was pulled out, or on a lost network.
command -v nm > /dev/null || { echo "This needs nm."; exit 77; }
questions=$(nm -CDu "$1") || exit 1
! echo "$questions" | grep -v error_code |
  grep -E 'filesystem::(status|current_path|temp_directory_path|[a-z_]+\(.*path const&\)|.*directory_iterator::operator\+\+)'
