namespace kor {}
